#pragma once

#include "wrapper/threading/Signals.h"

#include <juce_core/juce_core.h>

#include <string>

/** A number typed as into a cash register: each digit enters at the right and pushes the others to the left. */
class NumberEntry : public TypedSignalListener<void>
{
public:
    static constexpr int allowNegative = 0, forbidNegative = 1;

    /** Starts afresh, but leaves the published text alone. */
    void SetFormat (unsigned integerDigits, unsigned fractionDigits, int newSignMode);

    void Clear();
    void AppendDigit (unsigned digit);
    void DeleteLastDigit();
    void ToggleSign();
    bool IsEntering() const { return entering; }

    /** Empty until something is typed. Writing a number here sets the entry, cut to the format. */
    Value<juce::String> text { {}, this, &NumberEntry::FilterText };

private:
    juce::String FilterText (juce::String written);
    juce::String FormatText() const;
    void Parse (const juce::String&);
    void Reset();
    void Publish();

    size_t maxIntegerDigits = 0, maxFractionDigits = 0;
    int signMode = forbidNegative;
    bool updating = false, positive = true, entering = false;
    std::string digits; // every place of the format, the most significant first
};
