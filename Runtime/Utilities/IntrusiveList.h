// A circular list whose nodes live inside the objects they link. Linking and unlinking never allocate, and an object
// leaves its list without knowing which one that is. A node is in one list at a time.
#pragma once

#include <cstddef>

namespace Nuvak {

/// One end of a link: a node of an object, or the head of a list.
class ListLink {
public:
    ListLink() = default;
    ListLink(const ListLink&) = delete;
    ListLink& operator=(const ListLink&) = delete;

    bool IsInList() const { return m_Previous != nullptr; }

    void RemoveFromList() {
        if (!IsInList()) return;
        m_Next->m_Previous = m_Previous;
        m_Previous->m_Next = m_Next;
        m_Previous = m_Next = nullptr;
    }

private:
    template <class T> friend class List;

    void InsertBefore(ListLink& position) {
        RemoveFromList();
        m_Previous = position.m_Previous;
        m_Next = &position;
        m_Previous->m_Next = this;
        position.m_Previous = this;
    }

    ListLink* m_Previous = nullptr;
    ListLink* m_Next = nullptr;
};

/// The member that makes a `T` linkable: `ListNode<Renderer> m_SceneNode{*this};`.
template <class T> class ListNode : public ListLink {
public:
    explicit ListNode(T& owner) : m_Owner(owner) {}
    ~ListNode() { RemoveFromList(); }

    T& GetOwner() const { return m_Owner; }

private:
    T& m_Owner;
};

/// A walk yields the owners. It may unlink or destroy the one it is at, but not the next one.
template <class T> class List {
public:
    List() { m_Head.m_Previous = m_Head.m_Next = &m_Head; }
    ~List() { clear(); }
    List(const List&) = delete;
    List& operator=(const List&) = delete;

    bool empty() const { return m_Head.m_Next == &m_Head; }
    size_t size_slow() const {
        size_t size = 0;
        for (const ListLink* link = m_Head.m_Next; link != &m_Head; link = link->m_Next) ++size;
        return size;
    }

    /// The list must not be empty.
    T& front() const { return Owner(m_Head.m_Next); }

    /// Takes the node out of whatever list it is in.
    void push_back(ListNode<T>& node) { node.InsertBefore(m_Head); }
    /// Puts the node before `position`, which is in this list.
    void insert(ListNode<T>& position, ListNode<T>& node) {
        if (&position != &node) node.InsertBefore(position);
    }
    /// Moves every node of `other` to the end of this list.
    void append(List& other) {
        if (&other == this) return;
        while (!other.empty()) other.m_Head.m_Next->InsertBefore(m_Head);
    }
    void clear() {
        while (!empty()) m_Head.m_Next->RemoveFromList();
    }
    void swap(List& other) {
        List held;
        held.append(*this);
        append(other);
        other.append(held);
    }

    class Iterator {
    public:
        explicit Iterator(ListLink* link) : m_Link(link), m_Next(link->m_Next) {}
        T& operator*() const { return Owner(m_Link); }
        Iterator& operator++() { return *this = Iterator(m_Next); }
        bool operator==(const Iterator& other) const { return m_Link == other.m_Link; }

    private:
        ListLink* m_Link;
        ListLink* m_Next;
    };
    Iterator begin() { return Iterator(m_Head.m_Next); }
    Iterator end() { return Iterator(&m_Head); }

private:
    static T& Owner(ListLink* link) { return static_cast<ListNode<T>*>(link)->GetOwner(); }

    ListLink m_Head;
};

} // namespace Nuvak
