// SPDX-License-Identifier: MIT
pragma solidity ^0.8.20;

// A stable token of version 1: holders call the proxy, which hands on to the implementation, which keeps the balances
// in the store. The code can be put at any address without a constructor, so anybody may call `setUp`.

/// A change is requested, which locks it under an id, and then confirmed by the custodian.
abstract contract Custody {
    struct Request {
        bytes32 kind;
        address account;
        uint256 value;
    }

    address public custodian;
    uint256 private _requestCount;
    mapping(bytes32 => Request) private _requests;

    event Locked(bytes32 lockId, address account, uint256 value);

    modifier onlyCustodian() {
        require(msg.sender == custodian, "not the custodian");
        _;
    }

    function requestCustodianChange(address proposed) external returns (bytes32 lockId) {
        return _lock("custodian", proposed, 0);
    }

    function confirmCustodianChange(bytes32 lockId) external onlyCustodian {
        custodian = _unlock("custodian", lockId).account;
    }

    function _lock(bytes32 kind, address account, uint256 value) internal returns (bytes32 lockId) {
        require(account != address(0), "no address");
        lockId = keccak256(abi.encode(address(this), ++_requestCount));
        _requests[lockId] = Request(kind, account, value);
        emit Locked(lockId, account, value);
    }

    function _unlock(bytes32 kind, bytes32 lockId) internal returns (Request memory request) {
        request = _requests[lockId];
        require(request.kind == kind, "no such request");
        delete _requests[lockId];
    }
}

abstract contract Upgradeable is Custody {
    StableImplementation public erc20Impl;

    modifier onlyImplementation() {
        require(msg.sender == address(erc20Impl), "not the implementation");
        _;
    }

    function setUp(address admin, StableImplementation implementation) external {
        (custodian, erc20Impl) = (admin, implementation);
    }

    function requestImplChange(address proposed) external returns (bytes32 lockId) {
        return _lock("implementation", proposed, 0);
    }

    function confirmImplChange(bytes32 lockId) external onlyCustodian {
        erc20Impl = StableImplementation(_unlock("implementation", lockId).account);
    }
}

contract StableStore is Upgradeable {
    uint256 public totalSupply;
    mapping(address => uint256) public balanceOf;

    /// The zero address prints and burns.
    function move(address from, address to, uint256 value) external onlyImplementation {
        if (from == address(0)) totalSupply += value;
        else balanceOf[from] -= value;
        if (to == address(0)) totalSupply -= value;
        else balanceOf[to] += value;
    }
}

contract StableProxy is Upgradeable {
    string public name;
    string public symbol;
    uint8 public decimals;

    event Transfer(address indexed from, address indexed to, uint256 value);

    function describe(string calldata name_, string calldata symbol_, uint8 decimals_) external {
        (name, symbol, decimals) = (name_, symbol_, decimals_);
    }

    function totalSupply() external view returns (uint256) {
        return erc20Impl.store().totalSupply();
    }

    function balanceOf(address holder) external view returns (uint256) {
        return erc20Impl.store().balanceOf(holder);
    }

    function transfer(address to, uint256 value) external returns (bool) {
        require(to != address(0), "no address");
        erc20Impl.transferFor(msg.sender, to, value);
        return true;
    }

    function emitTransfer(address from, address to, uint256 value) external onlyImplementation {
        emit Transfer(from, to, value);
    }
}

contract StableImplementation is Custody {
    StableProxy public proxy;
    StableStore public store;
    address public sweeper;

    function setUp(address admin, StableProxy proxy_, StableStore store_) external {
        (custodian, sweeper, proxy, store) = (admin, admin, proxy_, store_);
    }

    /// For the faucet.
    function mint(address to, uint256 value) external {
        _move(address(0), to, value);
    }

    function transferFor(address from, address to, uint256 value) external {
        require(msg.sender == address(proxy), "not the proxy");
        _move(from, to, value);
    }

    function requestPrint(address receiver, uint256 value) external returns (bytes32 lockId) {
        return _lock("print", receiver, value);
    }

    function confirmPrint(bytes32 lockId) external onlyCustodian {
        Request memory request = _unlock("print", lockId);
        _move(address(0), request.account, request.value);
    }

    function burn(uint256 value) external returns (bool) {
        _move(msg.sender, address(0), value);
        return true;
    }

    /// Moves all that an account holds, with its holder's signature.
    function enableSweep(address account, uint8 v, bytes32 r, bytes32 s, address to) external {
        require(msg.sender == sweeper, "not the sweeper");
        bytes32 consent = keccak256(abi.encodePacked(account, address(this), "sweep"));
        require(account != address(0) && ecrecover(consent, v, r, s) == account, "not the holder's signature");
        _move(account, to, store.balanceOf(account));
    }

    function _move(address from, address to, uint256 value) private {
        store.move(from, to, value);
        proxy.emitTransfer(from, to, value);
    }
}
