#include "Runtime/Network/StatePacker.h"

#include <gtest/gtest.h>

using namespace Nuvak;

static std::string ToDigits(const BitWriter& bits) {
    std::string digits;
    for (BitReader reader = bits.GetReader(); reader.GetBitsLeft() > 0;) digits += reader.ReadBit() ? '1' : '0';
    return digits;
}

TEST(WireFormat, ValuesAreBigEndianAndFollowWithoutGaps) {
    BitWriter bits;
    bits.WriteAddress({0xC0A80007, 0x61A8});
    bits.WriteFloat(1);
    bits.WriteBit(true);
    bits.WriteInt(-2);
    const std::vector<uint8_t> expected = {0x3F, 0x57, 0xFF, 0xF8, 0x61, 0xA8, 0x3F, 0x80, 0, 0, 255, 255, 255, 255, 0};
    EXPECT_TRUE(std::ranges::equal(bits.GetBytes(), expected));

    BitReader reader = bits.GetReader();
    EXPECT_EQ(reader.ReadAddress().ToString(), "192.168.0.7:25000");
    EXPECT_EQ(reader.ReadFloat(), 1);
    EXPECT_TRUE(reader.ReadBit());
    EXPECT_EQ(reader.ReadInt(), -2);
    EXPECT_TRUE(reader.IsOk());
    EXPECT_FALSE(reader.ReadBit());
    EXPECT_FALSE(reader.IsOk());
}

TEST(WireFormat, ViewIDsTakeTheShortestFormThatHoldsThem) {
    using enum NetworkViewID::Type;
    const std::pair<NetworkViewID, std::string> cases[] = {
        {{15, 1023, Scene}, "00 1111 11111111 11"},
        {{0, 1024, Scene}, "100 00000000 0000000 00000000 000100"},
        {{16, 1, Scene}, "100 00010000 0000000 00000001 000000"},
        {{0, 0x1234, Allocated}, "01 00110100 010010"},
        {{0, 0x4000, Allocated}, "101 00000000 01000000 00000000 00000"},
    };
    for (auto [id, digits] : cases) {
        BitWriter bits;
        id.Write(bits);
        std::erase(digits, ' ');
        EXPECT_EQ(ToDigits(bits), digits) << id.ToString();
        BitReader whole = bits.GetReader(), cut(bits.GetBytes(), bits.GetBitCount() - 1);
        EXPECT_EQ(NetworkViewID::Read(whole), id);
        EXPECT_EQ(NetworkViewID::Read(cut), NetworkViewID());
        EXPECT_FALSE(cut.IsOk());
    }
}

TEST(StatePacker, SendsWhatChangedAndKeepsBothSidesAlike) {
    struct Values {
        float number = 0;
        std::string text;
        bool flag = false;
    };
    struct Step {
        Values sent;
        size_t bits;
        float arrives;
    };
    const Step steps[] = {
        {{0, "", false}, 3, 0},
        {{1, "ab", true}, 33 + 33 + 2, 1},
        {{1.25f, "ab", true}, 3, 1},    // below the threshold
        {{1.5f, "ab", true}, 35, 1.5f}, // small steps add up, and the threshold itself counts
        {{NAN, "a", true}, 33 + 25 + 1, 0},
        {{2, "a", true}, 35, 2},
    };
    PackedState senders, receivers, next;
    const auto serialize = [&](StatePacker packer, Values& values, PackedState& state) {
        packer.Serialize(values.number, 0.5f);
        packer.Serialize(values.text);
        packer.Serialize(values.flag);
        state = next;
        return packer;
    };
    for (Step step : steps) {
        BitWriter message;
        Values received;
        EXPECT_EQ(serialize(StatePacker(message, &next, senders), step.sent, senders).HasChanged(), step.bits > 3);
        EXPECT_EQ(message.GetBitCount(), step.bits);
        EXPECT_EQ(serialize(StatePacker(message.GetReader(), &next, receivers), received, receivers).IsOk(),
                  !std::isnan(step.sent.number));
        EXPECT_EQ(received.number, step.arrives);
        EXPECT_EQ(received.text, step.sent.text);
        EXPECT_EQ(received.flag, step.sent.flag);
        EXPECT_EQ(senders, receivers);
    }
}
