/*
 * Helpers that test a cast or an index before it is used, and throw a standard exception with the
 * caller's message if it does not fit.
 */
#pragma once

#include <algorithm>
#include <stdexcept>
#include <vector>

namespace Vorl_runtimecore::Cim_rasterizer {

// The target of a `copy_to`, as the class of its source.
template <class Derived, class Base>
Derived& copy_target(Base& target, const char* message) {
    if (auto* derived = dynamic_cast<Derived*>(&target))
        return *derived;
    throw std::invalid_argument(message);
}

template <class T>
const T& checked_at(const std::vector<T>& list, std::size_t index, const char* message) {
    if (index >= list.size())
        throw std::out_of_range(message);
    return list[index];
}

template <class T>
void checked_erase(std::vector<T>& list, std::size_t index, const char* message) {
    // Called only for its exception: erasing at or past the end would be undefined behaviour.
    checked_at(list, index, message);
    list.erase(list.begin() + index);
}

template <class T>
void insert_or_append(std::vector<T>& list, std::size_t index, T element) {
    // An index past the end appends: in a list of three, 7 becomes 3.
    list.insert(list.begin() + std::min(index, list.size()), std::move(element));
}

} // namespace Vorl_runtimecore::Cim_rasterizer
