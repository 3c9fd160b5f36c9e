#pragma once

#include "Runtime/BaseClasses/ScriptException.h"
#include "Runtime/Serialize/FieldKinds.h"

#include <vector>

namespace Nuvak {

/// The array of scripts: a vector that throws on a bad index. As a field it is stored like one.
template <class T> class ScriptArray : public std::vector<T> {
public:
    using std::vector<T>::vector;
    ScriptArray(std::vector<T> elements) : std::vector<T>(std::move(elements)) {}

    int GetLength() const { return static_cast<int>(this->size()); }

    T& operator[](int index) { return *(this->begin() + CheckIndex(index)); }
    const T& operator[](int index) const { return *(this->begin() + CheckIndex(index)); }

    /// Writes behind the end, too: the array grows, with default elements between.
    void Set(int index, T value) {
        if (index < 0) throw IndexOutOfRangeException();
        if (index >= GetLength()) this->resize(static_cast<size_t>(index) + 1);
        (*this)[index] = std::move(value);
    }

    void Push(T value) { this->push_back(std::move(value)); }
    /// Answers with the new length.
    int PushAndCount(T value) {
        Push(std::move(value));
        return GetLength();
    }
    /// Removes the last element and answers with it.
    T Pop() {
        T last = std::move((*this)[GetLength() - 1]);
        this->pop_back();
        return last;
    }
    void RemoveAt(int index) { this->erase(this->begin() + CheckIndex(index)); }

private:
    int CheckIndex(int index) const {
        if (index < 0 || index >= GetLength()) [[unlikely]]
            ThrowIndexOutOfRange();
        return index;
    }
};

template <class T> inline constexpr bool kIsVector<ScriptArray<T>> = true;

} // namespace Nuvak
