// SPDX-License-Identifier: MIT
pragma solidity ^0.8.20;

import {ERC20} from "@openzeppelin/contracts/token/ERC20/ERC20.sol";

/// A token that anybody may mint. The code can be put at any address without a constructor, so `setUp` names it.
contract Token is ERC20("", "") {
    string private _shownName;
    string private _shownSymbol;
    uint8 private _shownDecimals;

    function setUp(string calldata name_, string calldata symbol_, uint8 decimals_) external {
        (_shownName, _shownSymbol, _shownDecimals) = (name_, symbol_, decimals_);
    }

    function mint(address to, uint256 amount) external virtual {
        _mint(to, amount);
    }

    function name() public view override returns (string memory) {
        return _shownName;
    }

    function symbol() public view override returns (string memory) {
        return _shownSymbol;
    }

    function decimals() public view override returns (uint8) {
        return _shownDecimals;
    }
}
