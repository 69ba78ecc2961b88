// SPDX-License-Identifier: MIT
pragma solidity ^0.8.20;

import {ERC1155Holder} from "@openzeppelin/contracts/token/ERC1155/utils/ERC1155Holder.sol";
import {ERC721Holder} from "@openzeppelin/contracts/token/ERC721/utils/ERC721Holder.sol";

// The smallest contracts that behave as the wallet expects, for local chains only.
// Manager and factory have no constructor: their code is put at fixed addresses.

/// Lists the accounts that named an address as a partner when they were set up.
contract MultisigAccounts {
    uint constant FRAME = 200;
    mapping(address => address[]) held;

    function add(address[] calldata owners) external {
        for (uint i; i < owners.length; i++) held[owners[i]].push(msg.sender);
    }

    function balanceOf(address user) external view returns (uint) {
        return held[user].length;
    }

    /// `start` counts from 1.
    function ownedAllWallets(address user, uint start) external view returns (address[] memory frame) {
        uint count = held[user].length;
        if (start == 0 || start > count) return frame;
        uint left = count - start + 1;
        frame = new address[](left > FRAME ? FRAME : left);
        for (uint i; i < frame.length; i++) frame[i] = held[user][start - 1 + i];
    }
}

contract MultisigAccount is ERC721Holder, ERC1155Holder {
    address[] owners;
    uint threshold;
    uint public nonce;

    receive() external payable {}

    function setup(address[] calldata partners, uint needed, address, address manager) external {
        require(threshold == 0, "set up already");
        take(partners, needed);
        if (manager != address(0)) MultisigAccounts(manager).add(partners);
    }

    /// By an order of the account to itself.
    function changeOwners(address[] calldata partners, uint needed) external {
        require(msg.sender == address(this), "only the account");
        take(partners, needed);
    }

    function take(address[] calldata partners, uint needed) private {
        require(needed > 0 && needed <= partners.length, "threshold");
        // One listed twice would count twice
        for (uint i; i < partners.length; i++)
            for (uint j; j < i; j++) require(partners[i] != partners[j], "owner listed twice");
        owners = partners;
        threshold = needed;
    }

    function getOwners() external view returns (address[] memory) {
        return owners;
    }

    function getThreshold() external view returns (uint) {
        return threshold;
    }

    function getOwnersAndThreshold() external view returns (address[] memory, uint) {
        return (owners, threshold);
    }

    function hashToSign(address to, uint value, bytes calldata data, uint n) public view returns (bytes32) {
        return keccak256(abi.encode(block.chainid, address(this), to, value, keccak256(data), n));
    }

    function execTransaction(address to, uint value, bytes calldata data, uint, bytes calldata signatures) external {
        require(partnersBehind(hashToSign(to, value, data, nonce++), signatures) >= threshold, "signatures");
        (bool ok, ) = to.call{value: value}(data);
        require(ok, "call");
    }

    /// Signers stand in ascending order, so none counts twice.
    function partnersBehind(bytes32 hash, bytes calldata signatures) private view returns (uint count) {
        address last;
        for (uint at; at + 65 <= signatures.length; at += 65) {
            address signer = signerOf(hash, signatures[at:at + 65]);
            require(signer > last, "order");
            last = signer;
            for (uint i; i < owners.length; i++) if (owners[i] == signer) count++;
        }
    }

    /// A v of 31 or 32 tells a signature of TRON's message hash.
    function signerOf(bytes32 hash, bytes calldata signature) private pure returns (address) {
        uint8 v = uint8(signature[64]);
        if (v > 30) (hash, v) = (keccak256(abi.encodePacked("\x19TRON Signed Message:\n32", hash)), v - 4);
        return ecrecover(hash, v, bytes32(signature[:32]), bytes32(signature[32:64]));
    }
}

contract MultisigFactory {
    mapping(address => address) logic;

    function calculateProxyWithNonce(address singleton, bytes calldata initializer, uint n) public view returns (address) {
        bytes32 code = keccak256(type(MultisigAccount).creationCode);
        bytes memory place = abi.encodePacked(firstByte(), this, saltOf(singleton, initializer, n), code);
        return address(uint160(uint(keccak256(place))));
    }

    function saltOf(address singleton, bytes calldata initializer, uint n) internal pure returns (bytes32) {
        return keccak256(abi.encode(singleton, initializer, n));
    }

    /// With which CREATE2 begins.
    function firstByte() internal pure virtual returns (bytes1) {
        return 0xff;
    }

    function createProxyWithNonce(address singleton, bytes calldata initializer, uint n) external returns (address account) {
        // Any other first call would leave an account that anybody can set up
        require(bytes4(initializer) == MultisigAccount.setup.selector, "initializer");
        account = create(singleton, initializer, n);
        logic[account] = singleton;
        (bool ok, ) = account.call(initializer);
        require(ok, "setup");
    }

    function create(address singleton, bytes calldata initializer, uint n) internal virtual returns (address) {
        return address(new MultisigAccount{salt: saltOf(singleton, initializer, n)}());
    }

    function isProxy(address account, address[] calldata singletons) external view returns (bool) {
        return singletons.length > 0 && logic[account] != address(0) && logic[account] == singletons[0];
    }
}

/// TRON's CREATE2 begins with 0x41, which an EVM node can't do: the local TRON server has put the code there.
contract TronMultisigFactory is MultisigFactory {
    function firstByte() internal pure override returns (bytes1) {
        return 0x41;
    }

    function create(address singleton, bytes calldata initializer, uint n) internal view override returns (address account) {
        account = calculateProxyWithNonce(singleton, initializer, n);
        require(account.code.length > 0 && logic[account] == address(0), "no place");
    }
}
