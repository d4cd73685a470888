#pragma once
#include "models/data_file.h"

/// The data file's text. Reading it gives what writeShopData() wrote, with which backups begin; but it takes half the room, as
/// it leaves out what reading brings back by itself, and is written in parts and by several threads: whoever waits at another PC
/// sees a change once the main computer has saved it. What changed since the last text is written anew; as it keeps
/// handles on records, only the UI thread may let go of it.
struct ShopDataText {
    explicit ShopDataText(const ShopData& data, const ShopDataText* last = nullptr);

    QList<QByteArray> parts;  ///< to be taken out once they are written: the next text needs them no more

private:
    ShopData m_data;
    QMap<std::string_view, QMap<int, QByteArray>> m_lists;  ///< of long ones, packed, by the place of each part's first record
};
