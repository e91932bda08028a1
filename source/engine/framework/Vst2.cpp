/*
 * Turns the host's single callback into typed requests, which all pass through askHost and get 0
 * as their answer when there is no host.
 */
#include "engine/framework/Vst2.h"

AudioEffectX::AudioEffectX (audioMasterCallback hostCallback, int32_t numPrograms, int32_t numParams)
    : host (hostCallback)
{
    effect.numPrograms = numPrograms;
    effect.numParams = numParams;
}

intptr_t AudioEffectX::askHost (int32_t opcode, int32_t index, intptr_t value, void* data, float option)
{
    // The address of the plug-in's own record goes along, so the host can tell who asks.
    return host != nullptr ? host (&effect, opcode, index, value, data, option) : 0;
}

bool AudioEffectX::beginEdit (int32_t index) { return askHost (audioMasterBeginEdit, index) != 0; }

bool AudioEffectX::endEdit (int32_t index) { return askHost (audioMasterEndEdit, index) != 0; }

double AudioEffectX::updateSampleRate()
{
    // An answer of 0 or less keeps the stored rate. The answer is an integer, so it carries no
    // fraction of a hertz.
    if (auto const answer = askHost (audioMasterGetSampleRate); answer > 0)
        sampleRate = (float) answer;
    return sampleRate;
}

int32_t AudioEffectX::updateBlockSize()
{
    if (auto const answer = askHost (audioMasterGetBlockSize); answer > 0)
        blockSize = (int32_t) answer;
    return blockSize;
}

VstTimeInfo* AudioEffectX::getTimeInfo (int32_t filter)
{
    // The filter travels as the value, and the integer answer is the record's address; 0 becomes
    // null.
    return reinterpret_cast<VstTimeInfo*> (askHost (audioMasterGetTime, 0, filter));
}

int32_t AudioEffectX::canHostDo (char const* text)
{
    // The cast only fits the callback's untyped pointer.
    return (int32_t) askHost (audioMasterCanDo, 0, 0, const_cast<char*> (text));
}

void AudioEffectX::automate (int32_t index, float value) { askHost (audioMasterAutomate, index, 0, nullptr, value); }

bool AudioEffectX::sendVstEventsToHost (VstEvents* events)
{
    return askHost (audioMasterProcessEvents, 0, 0, events) == 1;
}

bool AudioEffectX::updateDisplay() { return askHost (audioMasterUpdateDisplay) != 0; }
