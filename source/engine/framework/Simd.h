// A small vector of numbers that is computed lane by lane.

#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>

template <class T, size_t N>
struct VSimd
{
    T lane[N] {};
    VSimd() = default;
    VSimd (T all)
    {
        for (auto& l : lane)
            l = all;
    } // the same value in every lane
    template <class... R>
    VSimd (T a, T b, R... rest) : lane { a, b, T (rest)... }
    {
    }
    T operator[] (size_t i) const { return lane[i]; }
    T& operator[] (size_t i) { return lane[i]; }

    template <class F>
    static VSimd combine (VSimd a, VSimd const& b, F operation)
    {
        for (size_t i = 0; i < N; ++i)
            a.lane[i] = operation (a.lane[i], b.lane[i]);
        return a;
    }

    // Friends, so that a plain number may stand on either side.
    friend VSimd operator+ (VSimd const& a, VSimd const& b) { return combine (a, b, std::plus<T>()); }
    friend VSimd operator- (VSimd const& a, VSimd const& b) { return combine (a, b, std::minus<T>()); }
    friend VSimd operator* (VSimd const& a, VSimd const& b) { return combine (a, b, std::multiplies<T>()); }
    friend VSimd operator/ (VSimd const& a, VSimd const& b) { return combine (a, b, std::divides<T>()); }
    friend VSimd& operator+= (VSimd& a, VSimd const& b) { return a = a + b; }
    friend VSimd& operator-= (VSimd& a, VSimd const& b) { return a = a - b; }
    friend VSimd& operator*= (VSimd& a, VSimd const& b) { return a = a * b; }
    friend VSimd& operator/= (VSimd& a, VSimd const& b) { return a = a / b; }
    friend bool operator== (VSimd const& a, VSimd const& b) { return std::equal (a.lane, a.lane + N, b.lane); }
    friend VSimd operator- (VSimd a)
    {
        for (auto& l : a.lane)
            l = -l;
        return a;
    }
    friend VSimd abs (VSimd a)
    {
        for (auto& l : a.lane)
            l = std::abs (l);
        return a;
    }
};
