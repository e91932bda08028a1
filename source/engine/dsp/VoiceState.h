#pragma once

// Per-voice records of an envelope and of a four-lane oscillator; their owners advance them.

#include <cstdint>

namespace Vto
{
struct alignas (32) QuadOscillator
{
    float width[4] {}, phase[4] {}, widthBase[4] {}, outputs[6][4] {};
    int32_t waveform[4] {};

    /** Choices 5 to 7 are one pulse wave at three widths; a choice outside 0..7 changes nothing. */
    void setWaveform (int32_t lane, int32_t choice)
    {
        if (choice < 0 || choice > 7)
            return;

        constexpr float widthOffsets[] { 0.0f, 0.0f, 0.75f, 0.0f, 0.0f, 0.485f, 0.285f, 0.165f };

        if (widthOffsets[choice] != 0.0f)
            width[lane] = widthBase[lane] + widthOffsets[choice];

        if (const float shift = getPhaseOffset (choice) - getPhaseOffset (waveform[lane]); shift != 0.0f)
        {
            const float moved = phase[lane] + shift;
            phase[lane] = moved < 0.0f ? moved + 1.0f : (moved >= 1.0f ? moved - 1.0f : moved);
        }

        waveform[lane] = choice < 5 ? choice : 5;
    }

private:
    static float getPhaseOffset (int32_t wave) { return wave == 4 ? 0.25f : 0.0f; }
};

/** The stages of an envelope. Its owner adds the steps and calls `nextStage` once `remaining` is below 0. */
struct DadsrEnvelope
{
    enum Stage : int32_t
    {
        delayStage,
        attackStage,
        holdStage,
        decayStage,
        sustainStage,
        releaseStage
    };
    enum Mode : int32_t
    {
        dadsrMode,
        loopMode,
        oneShotMode
    };

    float value = 0.0f, target = 0.0f, step = 0.0f, stepRatio = 1.0f;
    int64_t remaining = 0;
    int32_t stage = releaseStage;
    int64_t length[6] {}; ///< in ticks, by stage
    float sustainLevel = 0.0f, holdLevel = 0.0f;
    float attackRatio = 0.0f, holdRatio = 0.0f, decayRatio = 0.0f, releaseRatio = 0.0f;
    int32_t mode = dadsrMode;
    bool gate = false;

    void trigger()
    {
        gate = true;
        value = 0.0f;

        if (length[delayStage] > 0)
            start (delayStage, 0.0f, 1.0f, length[delayStage]);
        else
            startAttack();
    }

    void release()
    {
        gate = false;

        if (mode != oneShotMode || stage == sustainStage)
            startRelease();
    }

    void nextStage()
    {
        switch (stage)
        {
            case delayStage: return startAttack();
            case attackStage: return start (holdStage, holdLevel, holdRatio, length[holdStage]);
            case holdStage: return start (decayStage, sustainLevel, decayRatio, length[decayStage]);
            case decayStage:
                return mode == dadsrMode && gate ? start (sustainStage, sustainLevel, 1.0f, 2) : startRelease();
            case releaseStage: return mode == loopMode && gate ? trigger() : start (releaseStage, 0.0f, 1.0f, 64);
            default: return;
        }
    }

private:
    void startAttack() { start (attackStage, 1.0f, attackRatio, length[attackStage]); }
    void startRelease() { start (releaseStage, 0.0f, releaseRatio, length[releaseStage]); }

    void start (Stage newStage, float level, float ratio, int64_t ticks)
    {
        stage = newStage;
        target = level;
        stepRatio = ratio;
        remaining = ticks;
        step = ticks > 0 ? (level - value) / float (ticks) : 0.0f;

        if (ticks <= 0)
            value = level;
    }
};
} // namespace Vto
