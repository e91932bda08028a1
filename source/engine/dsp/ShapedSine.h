// A sine whose phase is warped, and modulated by its own output.
#pragma once

namespace Vto
{

namespace ShapedSine
{
/** One cycle over -1 to 1, with a peak of 1. */
template <class T>
T cubic (T h)
{
    return (1 - h * h) * h * 2.598076f;
}

/** The same with weaker overtones. Only the default scale brings the peak to 1. */
template <class T>
T quintic (T h, float scale = 3.0462172f)
{
    return h * (1 - h * h * (1.5f - 0.5f * h * h)) * scale;
}
} // namespace ShapedSine

/** T is a float, or a vector of lanes that differ in nothing but pitch. A cycle is 2 long. */
template <class T>
struct ShapedSineWave
{
    T feedback {}, phase {};
    float feedbackAmount = 0.25f; // the coefficient of the one-pole in the feedback path
    float feedbackShape = 0;      // from the output (towards a saw) to minus its square (towards a square)
    float shape = 0;              // from the straight phase to the warped one
    float width = 1;              // above 1 the cycle is squeezed, with a gap after it

    template <bool quintic = false>
    T advance (T increment)
    {
        phase = wrapped (phase + increment);

        T const g = phase + 1, cube = g * g * g;
        T const warped = cube * cube * g * (1.0f / 64) - 1;
        T const shaped = ((1 - shape) * phase + shape * warped) * width - (1 - width);
        T const h = wrapped (limited (shaped) + feedback);
        T const y = quintic ? ShapedSine::quintic (h) : ShapedSine::cubic (h);

        feedback = (1 - feedbackAmount) * feedback + feedbackAmount * ((1 - feedbackShape) * y - feedbackShape * y * y);
        return y;
    }

    /** Hard sync: at the next step the cycle has run for `age` of a step. */
    void restart (float age, T increment)
    {
        phase = wrapped ((age - 1) * increment - 1);
        feedback = T {};
    }

private:
    static T wrapped (T p) { return p > 1 ? p - 2 : p < -1 ? p + 2 : p; }
    static T limited (T p) { return p > 1 ? 1 : p < -1 ? -1 : p; }
};

/** The wave with an increment that glides. */
struct ShapedSineOscillator : ShapedSineWave<float>
{
    float increment = 0, targetIncrement = 0;
    float smoothing = 1; // what is left of the increment's way after one tick

    template <bool quintic = false>
    float tick()
    {
        float const y = advance<quintic> (increment);
        increment = (increment - targetIncrement) * smoothing + targetIncrement;
        return y;
    }
};

} // namespace Vto
