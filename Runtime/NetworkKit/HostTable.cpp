#include "Runtime/NetworkKit/HostTable.h"

namespace Nuvak {

namespace {

constexpr uint8_t kVersion[] = {2, 0, 0};

enum CellKind : uint8_t { kEmptyCell, kNumberCell, kTextCell };

BitWriter BeginRequest(MessageID id, std::string_view table) {
    BitWriter message(id);
    message.WriteBytes(kVersion);
    message.WriteText(table);
    return message;
}

} // namespace

BitWriter WriteRowUpdate(std::string_view table, std::optional<uint32_t> rowID, const TableRow& row) {
    BitWriter message = BeginRequest(kMessageRowUpdate, table);
    message.WriteBit(rowID.has_value());
    if (rowID) message.WriteUInt32(*rowID);
    WriteRow(message, row);
    return message;
}

BitWriter WriteRowRemoval(std::string_view table, uint32_t rowID) {
    BitWriter message = BeginRequest(kMessageRowRemoval, table);
    message.WriteUInt32(rowID);
    return message;
}

BitWriter WriteTableQuery(std::string_view table) { return BeginRequest(kMessageTableQuery, table); }

void WriteRow(BitWriter& message, const TableRow& row) {
    message.WriteByte(static_cast<uint8_t>(row.size()));
    for (const TableCell& cell : row) {
        message.WriteByte(static_cast<uint8_t>(cell.index()));
        if (const int* number = std::get_if<kNumberCell>(&cell)) message.WriteInt(*number);
        if (const std::string* text = std::get_if<kTextCell>(&cell)) message.WriteText(*text);
    }
}

TableRow ReadRow(BitReader& message) {
    TableRow row(message.ReadByte());
    for (TableCell& cell : row) {
        switch (message.ReadByte()) {
        case kEmptyCell: break;
        case kNumberCell: cell = message.ReadInt(); break;
        case kTextCell: cell = message.ReadText(); break;
        default: message.Fail();
        }
    }
    return row;
}

std::vector<TableRow> ReadTable(BitReader message) {
    std::vector<TableRow> rows;
    for (uint32_t count = message.ReadUInt32(); count > 0 && message.IsOk(); --count) rows.push_back(ReadRow(message));
    if (!message.IsOk()) rows.clear();
    return rows;
}

} // namespace Nuvak
