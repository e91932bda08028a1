// Listens to a type while each of its knobs jumps and sweeps.
#pragma once

#include "RandomPatches.h"

class TurnedKnobs
{
public:
    explicit TurnedKnobs (std::string const& id) : rig (id, TypeRig::Setup { {}, false, 2, contentOfRandomPatches() })
    {
        auto state = PlayedEngine::json (rig.plugin().getState (false));
        auto& members = Ostrak::makeObject (state);

        for (auto const& [key, file] : { std::pair ("sample", "wavetables/noise"), { "impulse1", "impulses/noise" } })
            if (members.count (key) > 0)
                members[key] = picojson::value (file + std::string (".vtos"));

        rig.plugin().setState (Ostrak::toJsonText (state));
        rig.setTempo (131);
        rig.startTransport();

        for (int i = 0; i < (int) phrase.size(); ++i)
            phrase[(size_t) i] = { partOfPhrase (i, 0), partOfPhrase (i, 1) };
    }

    /** All of them at once, anywhere. */
    void scatter (unsigned seed)
    {
        Dice dice (seed);

        for (int index = Vto::VtoPlugin::tempoSync; index < rig.plugin().getNumParameters(); ++index)
            rig.plugin().setParameter (index, isMix (index) ? 1 : (float) dice.knob());
    }

    /** Names the knobs that make the type much louder while they move than wherever they rest. */
    std::string findBursts()
    {
        constexpr float allowed = 4;
        std::string bursts;

        for (int index = Vto::VtoPlugin::tempoSync; index < rig.plugin().getNumParameters(); ++index)
        {
            float const usual = rig.plugin().getParameter (index);
            float atRest = loudestAtRest (index, 5, (int) phrase.size());

            for (Place const& move :
                 { Place ([] (int i) { return i / 5 % 2; }), Place ([] (int i) { return i / 7 % 2; }),
                   Place ([] (int i) { return (float) std::abs (i % 8 - 4) / 4; }) })
            {
                float const moved = play (index, 84, move);

                if (moved > allowed * atRest) // perhaps it rests louder between those places, or after a while
                    atRest = std::max (loudestAtRest (index, 21, 42), loudestAtRest (index, 5, 300));

                if (moved > allowed * atRest + 0.01f)
                    bursts += fmt::format (" {}: {:.2f}, at rest {:.2f};", rig.plugin().getParameterName (index), moved,
                                           atRest);
            }

            rig.plugin().setParameter (index, usual);
            rig.idle();
        }

        return bursts;
    }

private:
    using Place = std::function<float (int)>; // of a knob, by the block
    using Signal = signals::Signal;

    static constexpr int block = 441;

    /** A buzz, hiss, two whistles and a pause; oscillators play two notes instead. */
    static Signal partOfPhrase (int index, int side)
    {
        constexpr int hiss = 3, highWhistle = 6, lowWhistle = 9, pause = 11;

        if (index >= hiss && index < highWhistle)
            return signals::noise (block, 0.5f, (unsigned) (2 * index + side));

        return signals::generate (block,
                                  [&] (int i)
                                  {
                                      double const time = (double) (index * block + i) / InstrumentRig::rate;
                                      double const hz = index < lowWhistle ? 19000 : 3000;
                                      return index < hiss    ? std::fmod (time * (110 + side), 1.0) - 0.5
                                             : index < pause ? 0.5 * std::sin (2 * M_PI * hz * time)
                                                             : 0;
                                  });
    }

    bool isMix (int index) { return rig.plugin().getParameterName (index) == "Dry/Wet"; }

    void beginAnew()
    {
        now = 0;

        if (! rig.playsNotes)
            return rig.plugin().forEachVoice ([] (Vto::VtoPlugin::VtoVoice& voice) { voice.forgetSound(); });

        for (int const key : { 45, 64 })
            rig.release (key);

        rig.render (3 * block);

        for (int const key : { 45, 64 })
            rig.press (key);
    }

    /** The peak, once the knob has arrived at its first place. */
    float play (int index, int numBlocks, Place const& place)
    {
        constexpr int arrival = 5;
        float peak = 0;

        for (int i = -arrival; i < numBlocks; ++i)
        {
            if (i == 0)
                beginAnew(), peak = 0;

            if (float const value = place (std::max (i, 0)); value != rig.plugin().getParameter (index))
                rig.plugin().setParameter (index, value);

            auto const& [left, right] = phrase[(size_t) now++ % phrase.size()];
            rig.render (left, right);
            peak = std::max ({ peak, signals::peakOf (rig.left), signals::peakOf (rig.right) });
        }

        return peak;
    }

    float loudestAtRest (int index, int numPlaces, int numBlocks)
    {
        float loudest = 0;

        for (int i = 0; i < numPlaces; ++i)
            loudest =
                std::max (loudest, play (index, numBlocks, [=] (int) { return (float) i / (float) (numPlaces - 1); }));

        return loudest;
    }

    TypeRig rig;
    std::array<std::array<Signal, 2>, 14> phrase;
    int now = 0;
};
