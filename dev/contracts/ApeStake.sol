// SPDX-License-Identifier: MIT
pragma solidity ^0.8.20;

import {Token} from "./Token.sol";

/// A staking pool for tests, which mints its rewards. It stands at any address without a constructor.
contract StakeFactory {
    struct PoolUI { uint256 stakedAmount; uint48 startTimestampHour; uint48 endTimestampHour; uint96 rewardsPerHour; }
    struct DashboardStake { uint256 deposited; uint256 unclaimed; uint256 rewards24hr; }
    struct Position { uint256 deposited; uint256 earned; uint256 since; }

    Token public coinAddr;
    uint96 public relayerFee;
    mapping(address => StakeProxy) public proxies;
    /// Indexes below it count as taken.
    mapping(address => uint256) public firstIndex;
    PoolUI private pool;
    mapping(address => Position) private positions;

    /// `staked` stands for what others have put in.
    function setUp(Token coin, uint96 fee, uint256 staked, uint96 rewardsPerHour) external {
        (coinAddr, relayerFee) = (coin, fee);
        pool = PoolUI(staked, 1_700_000_000, 4_000_000_000, rewardsPerHour);
    }

    function takeIndexes(address user, uint256 count) external {
        firstIndex[user] = count;
    }

    function getPoolsUI() external view returns (PoolUI memory) {
        return pool;
    }

    function getApeCoinStake(address user) public view returns (DashboardStake memory) {
        Position memory own = positions[user];
        uint256 daily = own.deposited == 0 ? 0 : (own.deposited * pool.rewardsPerHour * 24) / pool.stakedAmount;
        return DashboardStake(own.deposited, own.earned + (daily * (block.timestamp - own.since)) / 1 days, daily);
    }

    function getRegisterProxyAddress(uint256 index) public view returns (address) {
        if (index < firstIndex[msg.sender]) return address(0);
        bytes32 code = keccak256(abi.encodePacked(type(StakeProxy).creationCode, abi.encode(msg.sender, this)));
        return address(uint160(uint256(keccak256(abi.encodePacked(bytes1(0xff), address(this), index, code)))));
    }

    function registerProxy(uint256 index) external {
        require(address(proxies[msg.sender]) == address(0), "already registered");
        require(getRegisterProxyAddress(index) != address(0), "index taken");
        proxies[msg.sender] = new StakeProxy{salt: bytes32(index)}(msg.sender, this);
    }

    // What a user's proxy asks for

    function deposit(address user, uint256 amount) external {
        settle(user).deposited += amount;
        pool.stakedAmount += amount;
    }

    function withdraw(address user, uint256 amount) external {
        settle(user).deposited -= amount;
        pool.stakedAmount -= amount;
        coinAddr.transfer(user, amount);
    }

    function claim(address user) external {
        Position storage own = settle(user);
        coinAddr.mint(user, (own.earned * (10_000 - relayerFee)) / 10_000);
        own.earned = 0;
    }

    function settle(address user) private returns (Position storage own) {
        require(msg.sender == address(proxies[user]), "not the user's proxy");
        own = positions[user];
        (own.earned, own.since) = (getApeCoinStake(user).unclaimed, block.timestamp);
    }
}

contract StakeProxy {
    address public immutable owner;
    StakeFactory public immutable factoryAddr;

    modifier onlyOwner() {
        require(msg.sender == owner, "not the owner");
        _;
    }

    constructor(address newOwner, StakeFactory factory) {
        (owner, factoryAddr) = (newOwner, factory);
    }

    function depositSelfApeCoin(uint256 amount) external onlyOwner {
        factoryAddr.coinAddr().transferFrom(owner, address(factoryAddr), amount);
        factoryAddr.deposit(owner, amount);
    }

    function claimSelfApeCoin() external onlyOwner {
        factoryAddr.claim(owner);
    }

    function withdrawSelfApeCoin(uint256 amount) external onlyOwner {
        factoryAddr.withdraw(owner, amount);
    }
}
