// One impulse at work: its spectra, a pair of convolvers for each voice, and one worker for all their tails.
#pragma once

#include "engine/effects/convolution/Impulse.h"
#include "engine/effects/convolution/TwoStageConvolver.h"

#include <deque>
#include <optional>

namespace Vto
{

/** Made and deleted off the rendering thread. A voice that it was not made for is silent. */
class ConvolverBank
{
public:
    ConvolverBank (ImpulseSettings const& impulse, ConvolutionLayout const& layout, bool useWorker, size_t numVoices)
        : gains (impulse.gains)
    {
        for (auto const& channel : impulse.channels)
            responses.emplace_back (channel, layout);

        if (useWorker && (responses.front().hasFarTail() || responses.back().hasFarTail()))
            worker.emplace (*this);

        for (size_t voice = 0; voice < numVoices; ++voice)
            for (auto* response : { &responses.front(), &responses.back() })
                convolvers.emplace_back (*response, worker ? &*worker : nullptr);
    }

    /** Through the impulse's left (0) or right side (1), and added to the output. */
    void process (size_t voice, size_t side, float const* input, float* output, int frames, float gain)
    {
        if (2 * voice < convolvers.size() && gains[side] != 0)
            convolvers[2 * voice + side].process (input, output, (size_t) frames, gains[side] * gain);
    }

    void clear (size_t voice)
    {
        for (size_t i = 2 * voice; i < std::min (2 * voice + 2, convolvers.size()); ++i)
            convolvers[i].clear();
    }

private:
    struct Worker : BackgroundProcessor
    {
        explicit Worker (ConvolverBank& bank) : bank (bank) {}
        ~Worker() override { stop(); }

        void process() override
        {
            for (auto& convolver : bank.convolvers)
                convolver.runTailJob();
        }

        ConvolverBank& bank;
    };

    std::array<float, 2> const gains;
    std::deque<TwoStageResponse> responses; // one serves both sides of a mono impulse
    std::deque<TwoStageConvolver> convolvers;
    std::optional<Worker> worker; // last, so that it ends first
};

} // namespace Vto
