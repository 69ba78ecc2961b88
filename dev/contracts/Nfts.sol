// SPDX-License-Identifier: MIT
pragma solidity ^0.8.20;

import {ERC721} from "@openzeppelin/contracts/token/ERC721/ERC721.sol";
import {ERC1155} from "@openzeppelin/contracts/token/ERC1155/ERC1155.sol";

// NFTs that anybody may mint, each with a metadata address of its own. The code can be put at any address.

contract SingleNft is ERC721("", "") {
    mapping(uint256 => string) private _uris;

    function mint(address to, uint256 id, uint256, string calldata uri_) external {
        _uris[id] = uri_;
        _mint(to, id);
    }

    function name() public pure override returns (string memory) {
        return "Local Gallery";
    }

    function tokenURI(uint256 id) public view override returns (string memory) {
        _requireOwned(id);
        return _uris[id];
    }
}

contract CountedNft is ERC1155("") {
    mapping(uint256 => string) private _uris;

    function mint(address to, uint256 id, uint256 count, string calldata uri_) external {
        _uris[id] = uri_;
        _mint(to, id, count, "");
    }

    function uri(uint256 id) public view override returns (string memory) {
        return _uris[id];
    }
}
