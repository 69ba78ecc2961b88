// SPDX-License-Identifier: MIT
pragma solidity ^0.8.20;

import {ECDSA} from "@openzeppelin/contracts/utils/cryptography/ECDSA.sol";
import {Token} from "./Token.sol";

/// Holders burn it for OKU, and mint it with a permit of the exchange service.
contract WrappedOKU is Token {
    /// The local node's first account, which signs for the service.
    address private constant SERVICE = 0xf39Fd6e51aad88F6F4ce6aB8827279cffFb92266;

    mapping(uint256 nonce => bool) public isUsed;

    function burn(uint256 amount) external {
        _burn(msg.sender, amount);
    }

    function permitMint(address to, uint256 amount, uint256 nonce, uint256 deadline, bytes memory signature) public {
        require(block.timestamp <= deadline, "the permit has expired");
        require(!isUsed[nonce], "the permit is used");
        bytes32 permit = keccak256(abi.encode(address(this), to, amount, nonce, deadline));
        bytes32 digest = keccak256(abi.encodePacked("\x19Ethereum Signed Message:\n32", permit));
        require(ECDSA.recover(digest, signature) == SERVICE, "the permit is not the service's");
        isUsed[nonce] = true;
        _mint(to, amount);
    }

    function batchPermitMint(
        address[] calldata to,
        uint256[] calldata amounts,
        uint256[] calldata nonces,
        uint256[] calldata deadlines,
        bytes[] memory signatures
    ) external {
        for (uint256 i = 0; i < to.length; i++) permitMint(to[i], amounts[i], nonces[i], deadlines[i], signatures[i]);
    }
}
