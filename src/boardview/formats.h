#pragma once
#include <string>
#include <string_view>

#include "boardview/board.h"

// One reader for each format of board files. Each hands what it finds to the builder and throws
// ShopFormatError, which names the line, where the file is damaged.

void readBrd(std::string_view text, BoardBuilder& board);
void readBrd2(std::string_view text, BoardBuilder& board);
void readBdv(std::string_view text, BoardBuilder& board);
void readBvr1(std::string_view text, BoardBuilder& board);
void readBvr3(std::string_view text, BoardBuilder& board);
void readNeutralCad(std::string_view text, BoardBuilder& board);

// Two of them also come with each byte replaced by another one.
std::string decodedBrd(std::string_view bytes);
std::string decodedBdv(std::string_view bytes);
