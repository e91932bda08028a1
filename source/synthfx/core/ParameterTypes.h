#pragma once

// How a normalised value (0..1) is shown, typed in and stepped. Types are constant and shared between threads.

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Belvik::Qz4M
{
using Text = char[256];

/** Both cut what does not fit; the printf format does not follow the process locale. */
void writeText (Text& out, std::string_view text);
void printText (Text& out, const char* format, double first, double second = 0.0);

class qvParameterType
{
public:
    virtual ~qvParameterType() = default;

    virtual void valueToText (Text& out, float v) const = 0;
    virtual void getUnitText (Text& out, float v) const;
    virtual void valueToDisplayText (Text& out, float v) const;
    virtual int32_t valueToIndex (float v) const;
    virtual float indexToValue (int32_t index) const;
    /** Answers `current` for a text that cannot be read. */
    virtual float textToValue (const char* text, float current) const = 0;
    virtual float toDisplayValue (float v) const = 0;
    /** Mode 2 takes coarse steps. */
    virtual float stepValue (float v, int32_t count, int32_t mode) const;
    virtual int32_t getNumSteps() const { return stepCount; }
    virtual int32_t getIndexOffset() const { return indexOffset; }
    virtual const char* const* getValueList (int32_t* count) const;
    virtual bool getFlag() const { return flag; }
    virtual void setFlag (bool newFlag) { flag = newFlag; }
    virtual float getNormalizedMin() const { return 0.0f; }
    virtual float getNormalizedMax() const { return 1.0f; }
    virtual const char* getFormat() const { return format; }
    virtual const char* getUnit() const { return unit; }
    virtual int32_t getTypeId() const = 0;

protected:
    qvParameterType (const char* printFormat, const char* unitText, int32_t offset = 0, int32_t steps = 0);

    /** The number at the start of the text, or the fallback. "Inf" is the largest float. */
    static float readNumber (const char* text, float fallback);
    /** The number behind the last separator; NaN without one. */
    static float readNumberAfter (char separator, const char* text);

    const char* format;
    const char* unit;
    int32_t indexOffset;
    int32_t stepCount; ///< 0 when continuous
    bool flag = true;
};

class qvParameterTypeFloat : public qvParameterType
{
public:
    qvParameterTypeFloat (const char* printFormat, const char* unitText, float minimum, float maximum);

    void valueToText (Text& out, float v) const override;
    float textToValue (const char* text, float current) const override;
    float toDisplayValue (float v) const override { return min + v * (max - min); }
    int32_t getTypeId() const override { return 1; }

protected:
    /** Inverse of `toDisplayValue`, for a number within the range. */
    virtual float fromDisplayValue (float x) const { return max != min ? (x - min) / (max - min) : 0.0f; }

    float min, max;
};

/** A linear range that editors tell apart by its id alone. */
template <int32_t id>
class qvParameterTypeTagged : public qvParameterTypeFloat
{
public:
    using qvParameterTypeFloat::qvParameterTypeFloat;
    int32_t getTypeId() const override { return id; }
};

using qvParameterTypeCutBoost = qvParameterTypeTagged<7>;
using qvParameterTypePercent = qvParameterTypeTagged<11>;
using qvParameterTypeBiPercent = qvParameterTypeTagged<12>;

class qvParameterTypeSquared : public qvParameterTypeFloat
{
public:
    using qvParameterTypeFloat::qvParameterTypeFloat;
    float toDisplayValue (float v) const override { return min + v * v * (max - min); }
    int32_t getTypeId() const override { return 2; }

protected:
    float fromDisplayValue (float x) const override;
};

class qvParameterTypePower : public qvParameterTypeFloat
{
public:
    qvParameterTypePower (const char* printFormat, const char* unitText, float minimum, float maximum, float exponent);
    float toDisplayValue (float v) const override;
    int32_t getTypeId() const override { return 4; }

private:
    float fromDisplayValue (float x) const override;

    float power;
};

/** A fader whose gain grows with the square of the value. */
class qvParameterTypedB : public qvParameterTypeFloat
{
public:
    qvParameterTypedB (const char* printFormat, const char* unitText, float floor, float maximum,
                       const char* belowFloor = "-Inf");

    void valueToText (Text& out, float v) const override;
    float textToValue (const char* text, float current) const override;
    float toDisplayValue (float v) const override;
    int32_t getTypeId() const override { return 6; }

private:
    const char* floorText;
};

class qvParameterTypeInt : public qvParameterType
{
public:
    qvParameterTypeInt (const char* printFormat, const char* unitText, int32_t offset, int32_t steps, int32_t coarse);

    void valueToText (Text& out, float v) const override;
    float textToValue (const char* text, float current) const override;
    float toDisplayValue (float v) const override { return float (valueToIndex (v)); }
    float stepValue (float v, int32_t count, int32_t mode) const override;
    int32_t getTypeId() const override { return 10; }

private:
    int32_t coarseStep;
};

class qvParameterTypeOnOff : public qvParameterTypeInt
{
public:
    qvParameterTypeOnOff() : qvParameterTypeInt ("%d", nullptr, 0, 1, 1) {}

    void valueToText (Text& out, float v) const override;
    float textToValue (const char* text, float current) const override;
    int32_t getTypeId() const override { return 14; }
};

class qvParameterTypePan : public qvParameterTypeFloat
{
public:
    explicit qvParameterTypePan (const char* letters = "LCR", float maximum = 200.0f)
        : qvParameterTypeFloat (letters, nullptr, 0.0f, maximum)
    {
    }

    void valueToText (Text& out, float v) const override;
    float textToValue (const char* text, float current) const override;
    int32_t getTypeId() const override { return 13; }
};

/** Without a format it shows three digits and a metric prefix. */
class qvParameterTypeExp : public qvParameterType
{
public:
    qvParameterTypeExp (const char* unitText, const char* printFormat, float minimum, float maximum);

    void valueToText (Text& out, float v) const override;
    void getUnitText (Text& out, float v) const override;
    float textToValue (const char* text, float current) const override;
    float toDisplayValue (float v) const override;
    int32_t getTypeId() const override { return 8; }

protected:
    float min, max, logRatio;
};

/** An exponential range that shows a word such as "Off", and no unit, at the end where the given test holds. */
class qvParameterTypeExpWithWord : public qvParameterTypeExp
{
public:
    qvParameterTypeExpWithWord (const char* unitText, const char* printFormat, float minimum, float maximum,
                                const char* text, bool (*test) (float v));

    void valueToText (Text& out, float v) const override;
    void getUnitText (Text& out, float v) const override;
    float textToValue (const char* text, float current) const override;

private:
    const char* word;
    bool (*showsWord) (float);
};

/** A choice from a list such as "Mono|Stereo|Cross". */
class qvParameterTypeString : public qvParameterTypeInt
{
public:
    explicit qvParameterTypeString (const char* list, int32_t steps = -1);
    qvParameterTypeString (const qvParameterTypeString&) = delete;
    qvParameterTypeString& operator= (const qvParameterTypeString&) = delete;

    void valueToText (Text& out, float v) const override;
    float textToValue (const char* text, float current) const override;
    const char* const* getValueList (int32_t* count) const override;
    int32_t getTypeId() const override { return 17; }

private:
    std::string storage;
    std::vector<const char*> items; // point into the storage
};

/** A list whose items stand for numbers, most often note lengths in beats. */
class qvParameterTypeNumberList : public qvParameterTypeString
{
public:
    qvParameterTypeNumberList (const char* list, std::vector<float> numbersOfItems);

    /** Items beyond the numbers answer the last number. */
    float getNumber (float v) const;

private:
    std::vector<float> numbers;
};

/** Two styles, both at full strength in the middle. */
class qvParameterTypeStyleMix : public qvParameterTypeFloat
{
public:
    qvParameterTypeStyleMix (const char* firstName, const char* secondName);
    void valueToText (Text& out, float v) const override;
    float textToValue (const char* text, float current) const override;

private:
    const char* first;
    const char* second;
};

class qvParameterTypeQ : public qvParameterTypeFloat
{
public:
    qvParameterTypeQ() : qvParameterTypeFloat ("%.2f", nullptr, 0.5f, 10.0f) {}

    /** The Q that the text shows and filters use; the display value is linear. */
    static float toQ (float v) { return 1.0f / (2.0f - 1.9f * v); }

    void valueToText (Text& out, float v) const override;
    float textToValue (const char* text, float current) const override;
};

/** 1 in the middle, linear below it and cubic above. */
class qvParameterTypeLfoRate : public qvParameterTypeFloat
{
public:
    qvParameterTypeLfoRate (const char* unitText, float minimum, float maximum);
    float toDisplayValue (float v) const override;

private:
    float fromDisplayValue (float x) const override;

    float slope, curve;
};

class qvParameterTypeDelayRatio : public qvParameterTypeFloat
{
public:
    qvParameterTypeDelayRatio() : qvParameterTypeFloat ("%.2f", nullptr, 0.0f, 100.0f) {}

    void valueToText (Text& out, float v) const override;
    float textToValue (const char* text, float current) const override;
};

/** Reads the law of another type from a table. */
template <typename Type>
class qvParameterInterpolated : public Type
{
public:
    template <typename... Arguments>
    explicit qvParameterInterpolated (Arguments... arguments) : Type (arguments...)
    {
        for (size_t i = 0; i < table.size(); ++i)
            table[i] = Type::toDisplayValue (i < 100 ? float (i) * 0.01f : 1.0f);
    }

    float toDisplayValue (float v) const override
    {
        const float position = v > 0.0f ? (v < 1.0f ? 100.0f * v : 100.0f) : 0.0f;
        const auto i = size_t (position);
        return table[i] + (position - float (i)) * (table[i + 1] - table[i]);
    }

private:
    std::array<float, 102> table;
};

namespace types
{
inline const qvParameterTypePercent percent { "%.0f", "%", 0.0f, 100.0f };
inline const qvParameterTypePercent percentFine { "%.2f", "%", 0.0f, 100.0f };
inline const qvParameterTypeBiPercent biPercent { "%+.0f", "%", -100.0f, 100.0f };
inline const qvParameterTypeCutBoost cutBoost { "%+.1f", "dB", -15.0f, 15.0f };
inline const qvParameterTypeOnOff onOff;
inline const qvParameterTypePan pan;
inline const qvParameterTypedB dB0 { "%+.1f", "dB", -100.0f, 0.0f };
inline const qvParameterTypedB dB6 { "%+.1f", "dB", -100.0f, 6.0f };
inline const qvParameterTypedB dB12 { "%+.1f", "dB", -100.0f, 12.0f };
inline const qvParameterTypeExp lowCut { "Hz", nullptr, 20.0f, 1000.0f };
inline const qvParameterTypeExp highCut { "Hz", nullptr, 1000.0f, 20000.0f };
inline const qvParameterInterpolated<qvParameterTypeExp> lowCutTable { "Hz", nullptr, 20.0f, 1000.0f };
inline const qvParameterInterpolated<qvParameterTypeExp> highCutTable { "Hz", nullptr, 1000.0f, 20000.0f };
inline const qvParameterInterpolated<qvParameterTypedB> dB0Table { "%+.1f", "dB", -100.0f, 0.0f };
inline const qvParameterInterpolated<qvParameterTypedB> dB12Table { "%+.1f", "dB", -100.0f, 12.0f };
inline const qvParameterTypeLfoRate lfoRate { "Hz", 0.01f, 10.0f };
inline const qvParameterTypeDelayRatio delayRatio;
inline const qvParameterTypeExp eqLow { "Hz", nullptr, 20.0f, 1000.0f };
inline const qvParameterTypeExp eqMid { "Hz", nullptr, 40.0f, 16000.0f };
inline const qvParameterTypeExp eqHigh { "Hz", nullptr, 2000.0f, 20000.0f };
inline const qvParameterTypeExp eqLowCut { "Hz", nullptr, 10.0f, 1000.0f };
inline const qvParameterTypeExp eqHighCut { "Hz", nullptr, 200.0f, 20000.0f };
inline const qvParameterTypeQ q;
inline const qvParameterTypeFloat output { "%+.1f", "dB", -20.0f, 20.0f };
inline const qvParameterTypeFloat trim { "%+.1f", "dB", -12.0f, 12.0f };
inline const qvParameterTypeFloat width { "%.0f", "%", 0.0f, 200.0f };
inline const qvParameterTypeFloat phase { "%+.0f", "deg", -180.0f, 180.0f };

/** Tempo divisions of LFOs, in cycles per beat. */
inline constexpr float divisionCycles[16] { 0.125f, 1.0f / 6, 0.2f,     0.25f, 1.0f / 3, 0.375f,   0.5f, 2.0f / 3,
                                            0.75f,  1.0f,     4.0f / 3, 1.5f,  2.0f,     8.0f / 3, 3.0f, 4.0f };
inline const qvParameterTypeNumberList divisions { "8/4|6/4|5/4|4/4|3/4|1T|2|4D|2T|4|8D|4T|8|16D|8T|16",
                                                   { std::begin (divisionCycles), std::end (divisionCycles) } };
} // namespace types

/** An exponential range with three digits and a metric prefix. */
inline qvParameterTypeExp secondsRange (float min, float max) { return { "s", nullptr, min, max }; }
inline qvParameterTypeExp hertzRange (float min, float max) { return { "Hz", nullptr, min, max }; }
inline qvParameterTypeFloat decibelRange (float min, float max) { return { "%+.1f", "dB", min, max }; }
} // namespace Belvik::Qz4M
