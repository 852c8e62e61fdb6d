#pragma once

#include <bit>
#include <cassert>
#include <memory>
#include <utility>
#include <vector>

enum class NodeColour : bool
{
    Red,
    Black
};

// What a node of a tree_list derives from.
template <class Node>
struct tree_list_node
{
    Node* prev = nullptr;
    Node* next = nullptr;
    Node* parent = nullptr;
    Node* left = nullptr;
    Node* right = nullptr;
    NodeColour colour = NodeColour::Red;
};

// Owns a sequence of nodes, and keeps it both as a linked list and as a red-black tree in the same order.
//
// Every link is made and broken by Ops, which can thus keep sums over subtrees: attachLeftChild, attachRightChild,
// disconnectLeftChild, disconnectRightChild, and join, which has one node follow another and may be given null for
// either. The others never meet a null child.
template <class Node, class Ops>
class tree_list
{
public:
    using node_type = Node;

    tree_list() = default;
    tree_list(tree_list&&) = delete;
    ~tree_list() { clear(); }

    Node* root() const { return root_; }
    Node* first() const { return first_; }
    Node* last() const { return last_; }

    // Appends the node when there is none to put it before.
    Node* insert(Node* before, std::unique_ptr<Node> fresh)
    {
        Node* node = fresh.release();
        Node* previous = before ? before->prev : last_;
        // Of two neighbours in the list, one has room on the side that faces the other.
        if (before && !before->left)
            attach({ before, Left }, node);
        else
            attach({ previous, Right }, node);

        closeList(previous, node);
        closeList(node, before);
        redBlackInsertFixup(node);
        return node;
    }

    // Answers the next node.
    Node* erase(Node* node)
    {
        Node* successor = node->next;
        Node* leaving = node->left && node->right ? successor : node;
        bool lostBlack = isBlack(leaving);
        Slot gap = spliceOut(leaving);
        if (leaving != node)
        {
            replace(node, leaving);
            if (gap.parent == node)
                gap.parent = leaving;
        }
        if (lostBlack)
            redBlackEraseFixup(gap);

        closeList(node->prev, successor);
        delete node;
        return successor;
    }

    // For long runs of nodes, which keep all that they know of themselves: they take as long as a walk over the list.
    // The first takes a run out that ends before a node, or with the list, and leaves some others.
    std::vector<std::unique_ptr<Node>> extract(Node* first, Node* end)
    {
        dismantle(std::exchange(root_, nullptr));
        Node *previous = first->prev, *last = end ? end->prev : last_;
        closeList(previous, end);
        rebuild();

        first->prev = last->next = nullptr;
        std::vector<std::unique_ptr<Node>> run;
        for (Node* node = first; node; node = node->next)
            run.emplace_back(node);
        return run;
    }
    void insertRun(Node* before, std::vector<std::unique_ptr<Node>> run)
    {
        dismantle(std::exchange(root_, nullptr));
        Node* previous = before ? before->prev : last_;
        closeList(previous, run.front().get());
        closeList(run.back().get(), before);
        for (std::unique_ptr<Node>& node : run)
            node.release();
        rebuild();
    }

    void clear()
    {
        while (first_)
            delete std::exchange(first_, first_->next);
        root_ = last_ = nullptr;
    }

    // The tree is balanced, and its order is that of the list.
    void check() const
    {
        const Node* previous = nullptr;
        assert(isBlack(root_));
        checkSubtree(root_, nullptr, previous);
        assert(previous == last_ && (!last_ || !last_->next));
    }

private:
    enum Side : bool
    {
        Left,
        Right
    };

    // Where a node hangs or may hang. Without a parent that is the root.
    struct Slot
    {
        Node* parent;
        Side side;
    };

    static Side opposite(Side side) { return Side(!side); }
    static bool isBlack(const Node* node) { return !node || node->colour == NodeColour::Black; }
    static Node* child(const Node* node, Side side) { return side == Left ? node->left : node->right; }
    static Slot slotOf(const Node* node) { return { node->parent, Side(node->parent && node->parent->right == node) }; }
    Node* at(Slot slot) const { return slot.parent ? child(slot.parent, slot.side) : root_; }

    void attach(Slot slot, Node* node)
    {
        if (!slot.parent)
            root_ = node;
        else if (node && slot.side == Left)
            Ops::attachLeftChild(slot.parent, node);
        else if (node)
            Ops::attachRightChild(slot.parent, node);
    }

    Node* detach(Slot slot)
    {
        if (!slot.parent)
            return std::exchange(root_, nullptr);
        if (!at(slot))
            return nullptr;
        return slot.side == Left ? Ops::disconnectLeftChild(slot.parent) : Ops::disconnectRightChild(slot.parent);
    }

    // The node sinks to that side, and its child from the other side takes its place.
    void rotate(Node* node, Side side)
    {
        Slot slot = slotOf(node);
        detach(slot);
        Node* riser = detach({ node, opposite(side) });
        attach({ node, opposite(side) }, detach({ riser, side }));
        attach({ riser, side }, node);
        attach(slot, riser);
    }
    void leftRotate(Node* node) { rotate(node, Left); }
    void rightRotate(Node* node) { rotate(node, Right); }

    // Takes a node with at most one child out of the tree, and answers the slot that this child has taken over.
    Slot spliceOut(Node* node)
    {
        Slot slot = slotOf(node);
        detach(slot);
        attach(slot, detach({ node, node->left ? Left : Right }));
        return slot;
    }

    void replace(Node* node, Node* substitute)
    {
        Slot slot = slotOf(node);
        detach(slot);
        for (Side side : { Left, Right })
            attach({ substitute, side }, detach({ node, side }));
        substitute->colour = node->colour;
        attach(slot, substitute);
    }

    // The node is red, and its parent may be red too.
    void redBlackInsertFixup(Node* node)
    {
        while (!isBlack(node->parent))
        {
            Node* parent = node->parent;
            auto [grandparent, side] = slotOf(parent);
            grandparent->colour = NodeColour::Red;
            if (Node* uncle = child(grandparent, opposite(side)); !isBlack(uncle))
            {
                parent->colour = uncle->colour = NodeColour::Black;
                node = grandparent;
                continue;
            }
            if (slotOf(node).side != side)
            {
                rotate(parent, side);
                std::swap(node, parent);
            }
            parent->colour = NodeColour::Black;
            side == Left ? rightRotate(grandparent) : leftRotate(grandparent);
        }
        root_->colour = NodeColour::Black;
    }

    // The paths through the gap have one black node too few.
    void redBlackEraseFixup(Slot gap)
    {
        while (gap.parent && isBlack(at(gap)))
        {
            Side near = gap.side, far = opposite(near);
            Node* sibling = child(gap.parent, far);
            if (!isBlack(sibling))
            {
                std::swap(sibling->colour, gap.parent->colour);
                rotate(gap.parent, near);
            }
            else if (!isBlack(child(sibling, far)))
            {
                sibling->colour = std::exchange(gap.parent->colour, NodeColour::Black);
                child(sibling, far)->colour = NodeColour::Black;
                rotate(gap.parent, near);
                return;
            }
            else if (!isBlack(child(sibling, near)))
            {
                std::swap(sibling->colour, child(sibling, near)->colour);
                rotate(sibling, far);
            }
            else
            {
                sibling->colour = NodeColour::Red;
                gap = slotOf(gap.parent);
            }
        }
        if (Node* node = at(gap))
            node->colour = NodeColour::Black;
    }

    // Has one node follow another, or begin or end the list.
    void closeList(Node* before, Node* after)
    {
        if (!before)
            first_ = after;
        if (!after)
            last_ = before;
        Ops::join(before, after);
    }

    // From the top, so that no link that breaks has any above it.
    static void dismantle(Node* node)
    {
        if (node->left)
            dismantle(Ops::disconnectLeftChild(node));
        if (node->right)
            dismantle(Ops::disconnectRightChild(node));
    }

    void rebuild()
    {
        size_t count = 0;
        for (const Node* node = first_; node; node = node->next)
            ++count;
        Node* next = first_;
        root_ = build(next, count, std::bit_width(count) - 1);
        root_->colour = NodeColour::Black;
    }

    // A subtree of so many nodes from the list. All paths pass as many levels, but for the lowest, whose nodes are red.
    static Node* build(Node*& next, size_t count, int levelsBelow)
    {
        if (count == 0)
            return nullptr;
        Node* left = build(next, count / 2, levelsBelow - 1);
        Node* node = std::exchange(next, next->next);
        node->colour = levelsBelow == 0 ? NodeColour::Red : NodeColour::Black;
        if (left)
            Ops::attachLeftChild(node, left);
        if (Node* right = build(next, count - count / 2 - 1, levelsBelow - 1))
            Ops::attachRightChild(node, right);
        return node;
    }

    // Answers the number of black nodes on each path.
    int checkSubtree(const Node* node, [[maybe_unused]] const Node* parent, const Node*& previous) const
    {
        if (!node)
            return 0;
        assert(node->parent == parent && (isBlack(node) || isBlack(parent)));
        int leftHeight = checkSubtree(node->left, node, previous);
        assert(node->prev == previous && node == (previous ? previous->next : first_));
        previous = node;
        [[maybe_unused]] int rightHeight = checkSubtree(node->right, node, previous);
        assert(leftHeight == rightHeight);
        return leftHeight + isBlack(node);
    }

    Node* root_ = nullptr;
    Node* first_ = nullptr;
    Node* last_ = nullptr;
};
