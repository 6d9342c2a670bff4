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

// Installs a service for the life of a scope: Set is the function that takes a new one and returns the one before.
template <auto Set>
class TInstalled {
    using TService = decltype(Set({}));

public:
    explicit TInstalled(TService service) : before(Set(std::move(service))) {}
    ~TInstalled() { Set(std::move(before)); }
    TInstalled(const TInstalled&) = delete;

private:
    TService before;
};
