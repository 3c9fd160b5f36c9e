// The master server keeps a table for each type of game, with a row for each host. These are the messages that change
// and ask for one.
#pragma once

#include "Runtime/NetworkKit/NetworkMessages.h"

#include <variant>

namespace Nuvak {

/// Empty, a number, or any bytes. On the wire its index in a byte, then 32 bits or a text.
using TableCell = std::variant<std::monostate, int, std::string>;
using TableRow = std::vector<TableCell>;

/// Without an identifier it is a new row.
BitWriter WriteRowUpdate(std::string_view table, std::optional<uint32_t> rowID, const TableRow& row);
BitWriter WriteRowRemoval(std::string_view table, uint32_t rowID);
BitWriter WriteTableQuery(std::string_view table);

void WriteRow(BitWriter& message, const TableRow& row);
TableRow ReadRow(BitReader& message);
/// A count of 32 bits and the rows. None when it is damaged.
std::vector<TableRow> ReadTable(BitReader message);

} // namespace Nuvak
