#include "Runtime/AudioKit/SoundData.h"

#include "Runtime/AudioKit/AudioTypes.h"
#include "Runtime/Utilities/File.h"

#include <mutex>

namespace {

size_t CountReadable(size_t position, size_t wanted, size_t size) {
    return position < size ? std::min(wanted, size - position) : 0;
}

class MemorySoundData : public SoundData {
public:
    explicit MemorySoundData(std::vector<uint8_t> bytes) : m_Bytes(std::move(bytes)) {}

    size_t GetSize() const override { return m_Bytes.size(); }
    size_t Read(size_t position, void* buffer, size_t size) const override {
        const size_t count = CountReadable(position, size, m_Bytes.size());
        if (count > 0) std::copy_n(&m_Bytes[position], count, static_cast<uint8_t*>(buffer));
        return count;
    }

private:
    std::vector<uint8_t> m_Bytes;
};

class FileSoundData : public SoundData {
public:
    FileSoundData(const std::string& path, size_t offset, size_t size) : m_Offset(offset), m_Size(size) {
        if (!m_File.Open(path, FileMode::Read, true) || offset + size > static_cast<size_t>(GetFileSize(path)))
            throw SoundError("Its data are missing from '" + path + "'.");
    }

    size_t GetSize() const override { return m_Size; }
    size_t Read(size_t position, void* buffer, size_t size) const override {
        const std::scoped_lock lock(m_Mutex);
        return m_File.Read(static_cast<int64_t>(m_Offset + position), buffer, CountReadable(position, size, m_Size));
    }

private:
    mutable std::mutex m_Mutex;
    mutable File m_File;
    size_t m_Offset, m_Size;
};

} // namespace

std::shared_ptr<SoundData> MakeMemorySoundData(std::vector<uint8_t> bytes) {
    return std::make_shared<MemorySoundData>(std::move(bytes));
}

std::shared_ptr<SoundData> OpenFileSoundData(const std::string& path, size_t offset, size_t size) {
    return std::make_shared<FileSoundData>(path, offset, size);
}
