#pragma once

#include "engine/instrument/Instrument.h"
#include "tools/support/PlayedEngine.h"
#include "tools/support/Signals.h"

/** A primary instrument with all that stands around it, to be played and listened to. Its rate, tempo and buffers are
    such that bars, blocks and control ticks never fall together by luck. */
class InstrumentRig : public PlayedEngine
{
public:
    static constexpr int rate = 44100, tick = 128;

    using Samples = signals::Signal;

    /** Takes the text of the product's description and the files of its content. */
    explicit InstrumentRig (std::string const& descriptionText = "{}", Files const& content = {},
                            Vto::HostParameters* hostParameters = nullptr)
        : PlayedEngine (rate, descriptionText, content), instrument (project, hostParameters)
    {
        instrument.start();
        instrument.makePrimary (true);
    }

    /** Loads a patch with these members, at full level unless they say otherwise. */
    bool load (std::string const& members)
    {
        return instrument.setState (json (R"({"path":"@VtoInstrument","uid":"I","parameters":[1],)" + members + "}"));
    }

    /** Saves the patch as text and loads it again. References to plug-ins end here; their uids stay. */
    bool reload() { return instrument.setState (json (instrument.getState (false))); }

    void setSampleRate (float newRate)
    {
        shell.setSampleRate (newRate);
        instrument.setSampleRate (newRate);
    }

    void startTransport()
    {
        setPlaying (true);
        instrument.transportStarted();
    }

    void stopTransport()
    {
        setPlaying (false);
        instrument.transportStopped();
    }

    template <class Kind = Vto::VtoPlugin>
    Kind* find (std::string const& uid)
    {
        return dynamic_cast<Kind*> (instrument.findPlugin (uid));
    }

    /** Messages arrive in the next render, at its start or at that frame, and are sent in their order. */
    void send (int status, int data1, int data2, int frame = 0)
    {
        const uint8_t bytes[] { (uint8_t) status, (uint8_t) data1, (uint8_t) data2 };
        auto& record = records.at ((size_t) midi.numEvents);
        Ostrak::initVstMidiEvent (record, bytes);
        record.deltaFrames = frame;
        midi.events[midi.numEvents++] = &record;
    }

    void press (int key, int channel = 0) { send (0x90 | channel, key, 100); }
    void release (int key, int channel = 0) { send (0x80 | channel, key, 64); }

    /** With a constant input; allocates nothing up to a second. Answers the left channel. */
    Samples const& render (int frames, float input = 0)
    {
        dry.assign ((size_t) frames, input);
        return render (dry);
    }

    Samples const& render (Samples const& input) { return render (input, input); }

    Samples const& render (Samples const& inputLeft, Samples const& inputRight)
    {
        int const frames = (int) inputLeft.size();
        left.assign (inputLeft.size(), 0);
        right.assign (inputLeft.size(), 0);

        int done = 0, sent = 0;

        do
        {
            int const count = std::min (frames - done, longestBlock), end = done + count;
            VstEvents due;

            for (; sent < midi.numEvents && (midi.events[sent]->deltaFrames < end || end == frames); ++sent)
            {
                midi.events[sent]->deltaFrames = std::max (midi.events[sent]->deltaFrames - done, 0);
                due.events[due.numEvents++] = midi.events[sent];
            }

            float *in[] { const_cast<float*> (inputLeft.data()) + done, const_cast<float*> (inputRight.data()) + done },
                *out[] { left.data() + done, right.data() + done };
            auto const block = [&] { instrument.process (&due, in, out, count); };

            beginBlock();
            Ostrak::runWithoutDenormals (std::ref (block));
            endBlock (count);
            done = end;
        } while (done < frames);

        midi.numEvents = 0;
        return left;
    }

    /** The last left sample after all glides have ended. */
    float settled (float input) { return render (rate / 10, input).back(); }

    static float hzOfKey (float key) { return 440 * std::exp2 ((key - 69) / 12); }

    /** Those of the candidates that sound once all fades have ended. */
    std::vector<int> heardKeys (std::vector<int> const& candidates = { 60, 62, 64, 65, 67 })
    {
        render (rate / 50);
        render (rate / 4);
        std::vector<int> heard;

        for (int const key : candidates)
            if (amplitudeAt (hzOfKey ((float) key)) > 0.05)
                heard.push_back (key);

        return heard;
    }

    /** The key of the single sine in the next frames, by its zero crossings. */
    float heardKey (int frames = rate / 20)
    {
        double const hz = signals::frequencyOf (render (frames)) * rate;
        return hz > 0 ? 69 + 12 * (float) std::log2 (hz / 440) : 0;
    }

    /** In the last block. */
    double amplitudeAt (double hz) const { return signals::levelAt (left, hz / rate); }

    Ostrak::KeyboardStateMidiProcessor<Vto::Instrument> instrument;
    int longestBlock = 441;
    Samples left = Samples (rate), right = left;

private:
    Samples dry = left;
    VstEvents midi;
    std::array<VstMidiEvent, 256> records;
};
