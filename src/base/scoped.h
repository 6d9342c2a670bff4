// Sets a value for the life of a scope and puts the old one back on every path out of it.
#pragma once

#include <utility>

template <class T>
class TScoped {
public:
    template <class U>
    TScoped(T& place, U&& value) : place(place), before(std::exchange(place, std::forward<U>(value))) {}
    ~TScoped() { place = std::move(before); }
    TScoped(const TScoped&) = delete;

private:
    T& place;
    T before;
};

template <class T, class U>
TScoped(T&, U&&) -> TScoped<T>;
