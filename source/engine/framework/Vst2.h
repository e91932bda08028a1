// The records and requests that pass between the engine's shell and the code that hosts it.

#pragma once

#include <atomic>
#include <cstdint>

// Six 32-bit fields take 24 bytes and the small ones 4 + 1 + 1 + 2, so there is no padding. A
// change of order or type would move the offsets.
struct VstMidiEvent
{ // 32 bytes: deltaFrames at byte 8, midiData at byte 24
    int32_t type = 0, byteSize = 0, deltaFrames = 0, flags = 0, noteLength = 0, noteOffset = 0;
    uint8_t midiData[4] {};
    int8_t detune = 0;
    uint8_t noteOffVelocity = 0, reserved[2] {};
};
// Holds pointers and not the events themselves, so these must live as long as the list is in use.
// Only the first numEvents entries count, at most 1024.
struct VstEvents
{
    int32_t numEvents = 0;
    intptr_t reserved = 0;
    VstMidiEvent* events[1024] {};
};
struct VstTimeInfo
{
    double samplePosition = 0, sampleRate = 44100, nanoseconds = 0, ppqPos = 0, tempo = 120, barStartPos = 0,
           cycleStart = 0, cycleEnd = 0;
    // The default flag is kVstTempoValid, so of the fields with a validity bit only the tempo of
    // 120 is vouched for until more bits are set.
    int32_t timeSigNumerator = 4, timeSigDenominator = 4, smpteOffset = 0, smpteFrameRate = 0, samplesToNextClock = 0,
            flags = 0x400;
};
struct VstParameterProperties
{
    float stepFloat = 0;
};
// The constructor of AudioEffectX fills in the numbers of programs and parameters; the other
// fields keep these defaults until somebody sets them.
struct AEffect
{
    void* user = nullptr; // the owner's, null until it sets it
    int32_t numPrograms = 0, numParams = 0, numInputs = 0, numOutputs = 0, uniqueID = 0, initialDelay = 0;
    bool isSynth = false, noTail = false;
};
using audioMasterCallback = intptr_t (*) (AEffect* effect, int32_t opcode, int32_t index, intptr_t value, void* data,
                                          float option);

// Request numbers for askHost. Both sides must agree on them, so the values have to stay.
enum
{
    audioMasterAutomate = 0,
    audioMasterVersion = 1,
    audioMasterGetTime = 7,
    audioMasterProcessEvents = 8,
    audioMasterGetSampleRate = 16,
    audioMasterGetBlockSize = 17,
    audioMasterCanDo = 37,
    audioMasterUpdateDisplay = 42,
    audioMasterBeginEdit = 43,
    audioMasterEndEdit = 44
};
enum
{
    kVstMidiType = 1,
    kVstMidiEventIsRealtime = 1
};
// Bits of VstTimeInfo::flags, to be combined: 0x402 is a playing transport with a valid tempo.
enum
{
    kVstTransportChanged = 1,
    kVstTransportPlaying = 2,
    kVstPpqPosValid = 0x200,
    kVstTempoValid = 0x400,
    kVstBarsValid = 0x800,
    kVstTimeSigValid = 0x2000
};

// Base of a plug-in, in which only processReplacing must be written. The host knows the object by
// the address of its effect member, so it must stay in place while the host uses it.
class AudioEffectX
{
public:
    AudioEffectX (audioMasterCallback hostCallback, int32_t numPrograms, int32_t numParams);
    virtual ~AudioEffectX() = default;
    AEffect* getAeffect() { return &effect; }

    virtual void open() {}
    virtual void close() {}
    virtual void suspend() {}
    virtual void resume() {}
    // An override has to store the rate itself or call this one, or sampleRate goes stale.
    virtual void setSampleRate (float rate) { sampleRate = rate; }
    virtual void setBlockSize (int32_t frames) { blockSize = frames; }
    virtual void processReplacing (float** in, float** out, int32_t frames) = 0;
    virtual int32_t processEvents (VstEvents*) { return 0; }
    virtual void setParameter (int32_t, float) {}
    virtual float getParameter (int32_t) { return 0; }
    // The value is set first, so a host that reads it back during the call finds the new one.
    virtual void setParameterAutomated (int32_t index, float value)
    {
        setParameter (index, value);
        automate (index, value);
    }
    virtual bool canParameterBeAutomated (int32_t) { return true; }
    // No buffer size is passed, so an override must keep to the length that the host provides.
    virtual void getParameterName (int32_t, char* text) { *text = 0; }
    virtual void getParameterLabel (int32_t, char* text) { *text = 0; }
    virtual void getParameterDisplay (int32_t, char* text) { *text = 0; }
    virtual bool getParameterProperties (int32_t, VstParameterProperties*) { return false; }
    // The default hands out no data: a null pointer and a length of 0.
    virtual int32_t getChunk (void** data, bool isPreset = false)
    {
        *data = nullptr;
        (void) isPreset;
        return 0;
    }
    virtual int32_t setChunk (void const*, int32_t, bool = false) { return 0; }
    virtual bool beginEdit (int32_t index);
    virtual bool endEdit (int32_t index);
    virtual int32_t canDo (char const*) { return 0; }
    virtual intptr_t vendorSpecific (int32_t, intptr_t, void*, float) { return 0; }
    virtual bool beginSetProgram() { return false; }
    virtual bool endSetProgram() { return false; }
    int32_t getProgram() const { return curProgram; }

    double updateSampleRate(); // asks the host and stores the answer; so does the next
    int32_t updateBlockSize();
    VstTimeInfo* getTimeInfo (int32_t filter); // the host's record or null
    int32_t canHostDo (char const* text);
    void automate (int32_t index, float value);
    bool sendVstEventsToHost (VstEvents* events);
    bool updateDisplay();

protected:
    intptr_t askHost (int32_t opcode, int32_t index = 0, intptr_t value = 0, void* data = nullptr, float option = 0);
    // May be null; askHost checks it before each call.
    audioMasterCallback host;
    AEffect effect;
    int32_t curProgram = 0;
    // Each can be read on one thread while another stores it, but the two are not updated
    // together. 0 means not yet known.
    std::atomic<int32_t> blockSize { 0 };
    std::atomic<float> sampleRate { 0 };
};
