#pragma once

#include <algorithm>
#include <cassert>
#include <cstdint>
#include <iterator>
#include <memory>
#include <span>
#include <vector>

// A long sequence of items, spread over the nodes of a tree_list so that it can be edited anywhere.
//
// There is always a node, and only the sole one may be empty. No two neighbours fit into one with room to spare, so
// the nodes are half full on average however the sequence was edited. The factory makes an empty node.
template <class List, class Factory>
class BucketContainer
{
public:
    using Node = typename List::node_type;
    using Items = std::span<const typename Node::value_type>;

    // Only the end stands behind the last item of its node. An edit invalidates all iterators.
    struct iterator
    {
        using iterator_category = std::bidirectional_iterator_tag;
        using difference_type = std::ptrdiff_t;
        using reference = decltype(std::declval<Node&>()[0]);
        using value_type = std::remove_cvref_t<reference>;
        using pointer = const value_type*;

        reference operator*() const { return (*buffer)[index]; }
        pointer operator->() const { return &**this; }
        bool operator==(const iterator&) const = default;

        bool atBegin() const { return index == 0 && !buffer->prev; }
        bool atEnd() const { return index == buffer->tokenCount(); }

        iterator& operator++() { return *this = normalised({ buffer, index + 1 }); }
        iterator& operator--()
        {
            if (index == 0)
                *this = { buffer->prev, buffer->prev->tokenCount() };
            --index;
            return *this;
        }

        Node* buffer = nullptr;
        uint32_t index = 0;
    };

    explicit BucketContainer(Factory factory) : factory(factory) { clear(); }

    Node* root() const { return nodes.root(); }
    Node* first() const { return nodes.first(); }
    Node* last() const { return nodes.last(); }
    iterator begin() const { return { first(), 0 }; }
    iterator end() const { return { last(), last()->tokenCount() }; }

    // These answer where the new items begin or, without any, what followed the old ones.
    iterator insert(iterator position, Items items) { return replace(position, position, items); }
    iterator erase(iterator from, iterator to) { return replace(from, to, {}); }
    iterator replace(iterator from, iterator to, Items items)
    {
        size_t changedNodes = from.buffer == to.buffer ? 1 : 2;
        cut(from, to);
        changedNodes += spread(from, items);
        return normalised(collapse(from, changedNodes));
    }

    // Long runs of items go out and come back in their nodes, without a look at any of them. Some others must stay.
    std::vector<std::unique_ptr<Node>> extract(iterator from, iterator to)
    {
        Node* end = beginNodeAt(to);
        Node* first = beginNodeAt(from);
        Node* seam = first->prev ? first->prev : end;
        std::vector<std::unique_ptr<Node>> run = nodes.extract(first, end);
        collapse({ seam, 0 }, 2);
        return run;
    }
    void insertRun(iterator position, std::vector<std::unique_ptr<Node>> run)
    {
        const Node* first = run.front().get();
        const size_t count = run.size();
        nodes.insertRun(beginNodeAt(position), std::move(run));
        collapse({ first->prev ? first->prev : nodes.first(), 0 }, count + 2);
    }

    void clear()
    {
        nodes.clear();
        nodes.insert(nullptr, factory());
    }

    void check() const
    {
        nodes.check();
        for (const Node* node = first(); node; node = node->next)
        {
            node->check();
            assert(!shouldAbsorbNext(node));
        }
    }

private:
    static iterator normalised(iterator position)
    {
        return position.atEnd() && position.buffer->next ? iterator{ position.buffer->next, 0 } : position;
    }

    static bool shouldAbsorbNext(const Node* node)
    {
        const Node* next = node->next;
        return next && (node->tokenCount() == 0 || next->tokenCount() == 0 ||
                        node->tokenCount() + next->tokenCount() < Node::capacity);
    }

    // Splits a node where that is needed. Null for the end.
    Node* beginNodeAt(iterator position)
    {
        auto [node, index] = position;
        if (index == 0)
            return node;
        if (position.atEnd())
            return node->next;
        Node* rest = nodes.insert(node->next, factory());
        rest->insert(0, node->items().subspan(index));
        node->erase(index, node->tokenCount());
        return rest;
    }

    // Leaves the nodes at both ends in place, even when they are empty.
    void cut(iterator from, iterator to)
    {
        if (from.buffer == to.buffer)
            return from.buffer->erase(from.index, to.index);

        from.buffer->erase(from.index, from.buffer->tokenCount());
        while (from.buffer->next != to.buffer)
            nodes.erase(from.buffer->next);
        to.buffer->erase(0, to.index);
    }

    // Inserts the items, and answers how many nodes that has added.
    size_t spread(iterator position, Items items)
    {
        auto [node, index] = position;
        if (node->tokenCount() + items.size() <= Node::capacity)
        {
            node->insert(index, items);
            return 0;
        }

        size_t added = 0;
        auto addNodeAfter = [&](Node* before) {
            ++added;
            return nodes.insert(before->next, factory());
        };
        if (Items tail = node->items().subspan(index); !tail.empty())
        {
            bool fits = node->next && node->next->tokenCount() + tail.size() <= Node::capacity;
            (fits ? node->next : addNodeAfter(node))->insert(0, tail);
            node->erase(index, node->tokenCount());
        }
        for (;; node = addNodeAfter(node))
        {
            size_t count = std::min<size_t>(items.size(), Node::capacity - node->tokenCount());
            node->insert(node->tokenCount(), items.first(count));
            items = items.subspan(count);
            if (items.empty())
                return added;
        }
    }

    // Merges that many nodes, from the position's on, with their neighbours where they fit. The position is kept up.
    iterator collapse(iterator position, size_t count)
    {
        Node* node = position.buffer->prev ? position.buffer->prev : position.buffer;
        for (size_t seams = count + 1; seams > 0 && node; --seams)
        {
            if (!shouldAbsorbNext(node))
            {
                node = node->next;
                continue;
            }
            if (position.buffer == node->next)
                position = { node, node->tokenCount() + position.index };
            node->insert(node->tokenCount(), node->next->items());
            nodes.erase(node->next);
        }
        return position;
    }

    List nodes;
    Factory factory;
};
