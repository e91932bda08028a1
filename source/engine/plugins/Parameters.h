// One row of a type's parameter table: everything that a host or the editor can ask about a parameter.
#pragma once

#include <functional>
#include <string>
#include <utility>

namespace Vto
{

/** A constant, or a function that is asked each time. */
template <class T>
class Answer
{
public:
    Answer (T constant) : ask ([constant] { return constant; }) {}

    template <class F, class = decltype (T (std::declval<F&>()()))>
    Answer (F question) : ask (std::move (question))
    {
    }

    T operator()() const { return ask(); }

private:
    std::function<T()> ask;
};

struct Parameter
{
    std::string name;
    float defaultValue = 0;
    std::function<std::string (float v)> text; // empty: per cent, of 2v - 1 when bipolar
    Answer<int> steps = 0;                     // 0: continuous, 1: on/off, else the number of choices
    Answer<bool> bipolar = false;
    Answer<std::pair<float, float>> range = std::pair (0.0f, 100.0f); // the display values at 0 and 1
    std::function<float (float shown)> fromDisplay;                   // empty: linear over the range
    std::function<float (std::string const&)> fromText; // empty: the number in the text, through fromDisplay
    bool drawn = false;                                 // setting it redraws the type's curve
    bool acts = false; // when it moves, a voice does something once, which a change of rate must not repeat
};

} // namespace Vto
