#include "Runtime/Web/Packer.h"

#include <lzma.h>

#include <algorithm>
#include <bit>

namespace Nuvak {

static std::string BigEndian(size_t number) {
    return {static_cast<char>(number >> 24), static_cast<char>(number >> 16), static_cast<char>(number >> 8),
            static_cast<char>(number)};
}

static size_t GetDirectorySize(const FilesToPack& files) {
    size_t size = 4;
    for (const auto& [name, content] : files) size += name.size() + 1 + 8;
    return size;
}

std::string MakePackHeader(const std::vector<unsigned>& entryEnds, unsigned entriesBeforeStart, unsigned version) {
    using namespace std::string_literals;
    const std::string start = "NuvakWeb\0"s + BigEndian(version) + "3.x.x\0"s + "3.4.2f2\0"s + BigEndian(0);
    std::string rest = BigEndian(entriesBeforeStart) + BigEndian(entryEnds.size());
    for (const unsigned end : entryEnds) rest += BigEndian(0) + BigEndian(end);
    if (version >= 2) rest += BigEndian(77);
    return start + BigEndian(start.size() + 4 + rest.size()) + rest;
}

std::string JoinWithDirectory(const FilesToPack& files) {
    std::string directory = BigEndian(files.size()), contents;
    for (const auto& [name, content] : files) {
        directory += name + '\0' + BigEndian(GetDirectorySize(files) + contents.size()) + BigEndian(content.size());
        contents += content;
    }
    return directory + contents;
}

std::string Compress(const std::string& bytes) {
    constexpr size_t kHeaderSize = 13;
    lzma_options_lzma options;
    lzma_lzma_preset(&options, LZMA_PRESET_DEFAULT);
    // Whoever unpacks it needs as much memory.
    options.dict_size =
        static_cast<uint32_t>(std::clamp<size_t>(std::bit_ceil(bytes.size()), LZMA_DICT_SIZE_MIN, options.dict_size));
    options.ext_flags = 0;
    const lzma_filter filters[] = {{LZMA_FILTER_LZMA1EXT, &options}, {LZMA_VLI_UNKNOWN, nullptr}};

    std::vector<uint8_t> packed(kHeaderSize + lzma_stream_buffer_bound(bytes.size()));
    size_t size = kHeaderSize;
    if (lzma_properties_encode(filters, packed.data()) != LZMA_OK ||
        lzma_raw_buffer_encode(filters, nullptr, reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size(),
                               packed.data(), &size, packed.size()) != LZMA_OK)
        return {};
    for (int i = 0; i < 8; ++i) packed[5 + i] = static_cast<uint8_t>(bytes.size() >> 8 * i);
    return {reinterpret_cast<const char*>(packed.data()), size};
}

std::string Pack(const FilesToPack& files, unsigned entriesBeforeStart) {
    std::vector<unsigned> ends;
    size_t end = GetDirectorySize(files);
    for (const auto& [name, content] : files) ends.push_back(static_cast<unsigned>(end += content.size()));
    return MakePackHeader(ends, entriesBeforeStart) + Compress(JoinWithDirectory(files));
}

} // namespace Nuvak
