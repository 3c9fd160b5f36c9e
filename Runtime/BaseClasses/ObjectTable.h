#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace Nuvak {

class Object;

/// Leads from instance IDs to objects; the process has one. IDs are handed out in long runs, so objects stand in pages
/// by their IDs, and neighbours in a file are neighbours here. IDs are even, so half of each counts.
class ObjectTable {
public:
    static Object* Find(int instanceID) {
        const Page* page = s_Pages[GetPageNumber(instanceID)];
        return page ? page->objects[GetPlace(instanceID)] : nullptr;
    }

    /// An ID that is taken keeps its object.
    void Insert(int instanceID, Object* object) {
        Page*& page = s_Pages[GetPageNumber(instanceID)];
        if (!page) page = m_Pages.emplace_back(std::make_unique<Page>()).get();
        Object*& entry = page->objects[GetPlace(instanceID)];
        if (entry) return;
        entry = object;
        ++page->count;
    }

    void Erase(int instanceID) {
        Page*& page = s_Pages[GetPageNumber(instanceID)];
        page->objects[GetPlace(instanceID)] = nullptr;
        if (--page->count > 0) return;
        std::erase_if(m_Pages, [&](const auto& other) { return other.get() == page; });
        page = nullptr;
    }

    template <class Visit> void ForEach(Visit visit) const {
        for (const auto& page : m_Pages)
            for (Object* object : page->objects)
                if (object) visit(*object);
    }

private:
    static constexpr int kPageBits = 10;
    struct Page {
        std::array<Object*, 1 << kPageBits> objects = {};
        int count = 0;
    };
    static uint32_t GetPageNumber(int instanceID) { return static_cast<uint32_t>(instanceID) >> (kPageBits + 1); }
    static uint32_t GetPlace(int instanceID) { return static_cast<uint32_t>(instanceID) >> 1 & ((1 << kPageBits) - 1); }

    /// One for every ID that there can be. What isn't used of it never gets memory from the system.
    static Page* s_Pages[1 << (31 - kPageBits)];
    std::vector<std::unique_ptr<Page>> m_Pages;
};

} // namespace Nuvak
