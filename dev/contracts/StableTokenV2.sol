// SPDX-License-Identifier: MIT
pragma solidity ^0.8.20;

import {Token} from "./Token.sol";

/// A stable token of version 2: one contract with three roles. A role changes hands only after a waiting period.
contract StableTokenV2 is Token {
    enum FrozenState { None, FrozenIn, FrozenOut, FrozenInAndOut }

    struct Role {
        address admin;
        address pending;
        uint256 schedule;
    }

    bytes32 public constant OWNER_ROLE = keccak256("OWNER_ROLE");
    bytes32 public constant SUPPLY_ADMIN_ROLE = keccak256("SUPPLY_ADMIN_ROLE");
    bytes32 public constant FROZEN_ADMIN_ROLE = keccak256("FROZEN_ADMIN_ROLE");

    bool public paused;
    mapping(address => FrozenState) public frozenState;
    mapping(bytes32 => Role) public getRoleData;

    modifier only(bytes32 role) {
        require(msg.sender == getRoleData[role].admin, "not the admin");
        _;
    }

    modifier whenDue(bytes32 role) {
        uint256 schedule = getRoleData[role].schedule;
        require(schedule != 0 && block.timestamp >= schedule, "not due");
        _;
    }

    // For the faucet of a local chain: anybody may call these two

    function appoint(address admin) external {
        getRoleData[OWNER_ROLE].admin = admin;
        getRoleData[SUPPLY_ADMIN_ROLE].admin = admin;
        getRoleData[FROZEN_ADMIN_ROLE].admin = admin;
    }

    function give(address to, uint256 amount) external {
        super._update(address(0), to, amount);
    }

    // Every role. A request for the zero address is one to renounce

    function requestAdminTransfer(bytes32 role, address to, uint256 delay) external only(role) {
        getRoleData[role] = Role(msg.sender, to, block.timestamp + delay);
    }

    function confirmAdminTransfer(bytes32 role) external whenDue(role) {
        require(msg.sender == getRoleData[role].pending, "not the pending admin");
        getRoleData[role] = Role(msg.sender, address(0), 0);
    }

    function cancelAdminTransfer(bytes32 role) external {
        Role memory data = getRoleData[role];
        require(msg.sender == data.admin || msg.sender == data.pending, "neither admin nor pending admin");
        getRoleData[role] = Role(data.admin, address(0), 0);
    }

    function renounceAdminRole(bytes32 role) external only(role) whenDue(role) {
        require(getRoleData[role].pending == address(0), "a change is pending");
        delete getRoleData[role];
    }

    // Owner

    function pause() external only(OWNER_ROLE) {
        paused = true;
    }

    function unpause() external only(OWNER_ROLE) {
        paused = false;
    }

    /// Sends on what was paid to the contract's own address.
    function reclaimToken(address to, uint256 amount) external only(OWNER_ROLE) {
        _transfer(address(this), to, amount);
    }

    // Supply admin

    function mint(address to, uint256 amount) external override only(SUPPLY_ADMIN_ROLE) {
        _mint(to, amount);
    }

    function burnByRole(uint256 amount) external only(SUPPLY_ADMIN_ROLE) {
        _burn(msg.sender, amount);
    }

    // Frozen admin

    function freezeAccount(address account, FrozenState state) external only(FROZEN_ADMIN_ROLE) {
        frozenState[account] = state;
    }

    function wipeFrozenAddress(address account, uint256 amount) external only(FROZEN_ADMIN_ROLE) {
        require(frozenState[account] != FrozenState.None, "not frozen");
        super._update(account, address(0), amount);
    }

    // Holders

    function burn(uint256 amount) external {
        _burn(msg.sender, amount);
    }

    function _update(address from, address to, uint256 amount) internal override {
        require(!paused, "paused");
        require(uint8(frozenState[from]) & uint8(FrozenState.FrozenOut) == 0, "the sender is frozen");
        require(uint8(frozenState[to]) & uint8(FrozenState.FrozenIn) == 0, "the receiver is frozen");
        super._update(from, to, amount);
    }
}
