// The list of the older interfaces: a std::vector with the operations that the vector lacks or leaves unchecked.
// New code takes std::span or std::vector, both of which accept it.
#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <stdexcept>
#include <string>
#include <vector>

template <typename T>
class CQvArray : public std::vector<T>
{
public:
    using std::vector<T>::vector;
    CQvArray() = default;
    CQvArray(const std::vector<T>& other) : std::vector<T>(other) {}
    CQvArray(std::vector<T>&& other) noexcept : std::vector<T>(std::move(other)) {}

    std::ptrdiff_t GetSize() const { return std::ssize(*this); }
    void SetSize(std::ptrdiff_t size) { this->resize(Checked(size)); }
    // The index of the new element.
    std::ptrdiff_t Add(T element)
    {
        this->push_back(std::move(element));
        return GetSize() - 1;
    }
    void Append(const std::vector<T>& other)
    {
        const std::size_t count = other.size(); // the other list may be this one
        this->reserve(this->size() + count);
        std::copy_n(other.begin(), count, std::back_inserter(*this));
    }
    // Beyond the end the gap is filled with empty elements.
    void InsertAt(std::ptrdiff_t index, T element)
    {
        if (Checked(index) > this->size())
            SetSize(index);
        this->insert(this->begin() + index, std::move(element));
    }
    // Beyond the end the list grows up to the index.
    void SetAtGrow(std::ptrdiff_t index, T element)
    {
        if (Checked(index) >= this->size())
            SetSize(index + 1);
        (*this)[Checked(index)] = std::move(element);
    }
    void RemoveAt(std::ptrdiff_t index)
    {
        if (Checked(index) >= this->size())
            throw std::invalid_argument("no such element");
        this->erase(this->begin() + index);
    }
    void RemoveAll() { this->clear(); }

    // The index of an element equal to the key, in a list sorted by `less`; -1 without one.
    template <typename Key, typename Less = std::less<>>
    std::ptrdiff_t BSearch(const Key& key, Less less = {}) const
    {
        const auto found = std::lower_bound(this->begin(), this->end(), key, less);
        return found == this->end() || less(key, *found) ? -1 : found - this->begin();
    }

private:
    static std::size_t Checked(std::ptrdiff_t index)
    {
        if (index < 0)
            throw std::invalid_argument("negative index");
        return static_cast<std::size_t>(index);
    }
};

using CQvDoubleArray = CQvArray<double>;

struct CNameDesc
{
    std::string name;
    std::string description;
};
using CQvNameDescArray = CQvArray<CNameDesc>;
