#pragma once

#include <juce_core/juce_core.h>

#include <atomic>
#include <string>

// Blocking HTTP requests that another thread can cut off at once. The framework's own stream notices a cancel only
// when its wait on the socket is over, and the host would stand still that long when it removes the plug-in.
class WebClient
{
public:
    struct Answer
    {
        long status = 0; // 0 when none came, or one of more than a megabyte
        std::string body;
    };

    WebClient();
    ~WebClient();

    Answer Get (const juce::String& address, int timeoutMs) { return Perform (address, nullptr, timeoutMs); }

    Answer PostJson (const juce::String& address, const std::string& json, int timeoutMs)
    {
        return Perform (address, &json, timeoutMs);
    }

    // Any thread. Ends the request under way and all later ones.
    void Cancel();

private:
    Answer Perform (const juce::String& address, const std::string* json, int timeoutMs);
    bool RunTransfer();

    void* const transfers; // curl's multi handle
    std::atomic<bool> cancelled { false };

    JUCE_DECLARE_NON_COPYABLE (WebClient)
};
