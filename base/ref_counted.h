// Shared ownership through a count inside the object.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <utility>

// Base of objects that an SP owns, without a virtual table: the last owner deletes the object as a T.
template <class T>
class non_virtual_ref_counted
{
public:
    uint32_t ref_count() const { return count; }

    friend void inc_ref(const non_virtual_ref_counted* object) { ++object->count; }
    friend void dec_ref(const non_virtual_ref_counted* object)
    {
        if (--object->count == 0)
            object->destroy();
    }

protected:
    non_virtual_ref_counted() = default;
    // A copy is a new object that nobody owns yet.
    non_virtual_ref_counted(const non_virtual_ref_counted&) {}
    non_virtual_ref_counted& operator=(const non_virtual_ref_counted&) { return *this; }
    ~non_virtual_ref_counted() = default;

private:
    // Out of line, or the compiler takes every release but the last for a use after free.
    [[gnu::noinline]] void destroy() const { delete static_cast<const T*>(this); }

    mutable std::atomic<uint32_t> count = 0;
};

// Base of objects that an SP owns and deletes through their virtual destructor.
class ref_counted : public non_virtual_ref_counted<ref_counted>
{
public:
    virtual ~ref_counted() = default;
};

// Holds one reference to a counted object, or nothing.
template <class T>
class SP
{
public:
    SP() = default;
    SP(T* object) : object(object)
    {
        if (object)
            inc_ref(object);
    }
    SP(const SP& other) : SP(other.object) {}
    SP(SP&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    template <class Derived, class = std::enable_if_t<std::is_convertible_v<Derived*, T*>>>
    SP(const SP<Derived>& other) : SP(other.get())
    {}
    ~SP()
    {
        if (object)
            dec_ref(object);
    }

    SP& operator=(SP other) noexcept
    {
        std::swap(object, other.object);
        return *this;
    }
    void reset() { *this = SP(); }

    T* get() const { return object; }
    T* operator->() const { return object; }
    T& operator*() const { return *object; }
    explicit operator bool() const { return object != nullptr; }

    bool operator==(const SP& other) const = default;
    bool operator==(const T* other) const { return object == other; }

private:
    T* object = nullptr;
};

template <class T, class... Args>
SP<T> make_sp(Args&&... args)
{
    return SP<T>(new T(std::forward<Args>(args)...));
}
