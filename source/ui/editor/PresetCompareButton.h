#pragma once

#include "ui/controls/MouseActions.h"
#include "ui/controls/Pictures.h"
#include "wrapper/threading/Signals.h"

struct PluginPresetCompare
{
    ConstProperty<bool> available { false }, comparing { false };
};

/** Switches between the edited sound and the preset that was loaded last. */
class PresetCompareButton : public PlainlyPressed<juce::ImageButton>, public TypedSignalListener<void>
{
public:
    explicit PresetCompareButton (PluginPresetCompare& state) : compare (state)
    {
        compare.available.Connect (&PresetCompareButton::UpdateImages, this);
        compare.comparing.Connect (&PresetCompareButton::UpdateImages, this);
        onClick = [this] { compare.comparing.Set (! compare.comparing.Get()); };
        UpdateImages();
    }

private:
    void UpdateImages()
    {
        const auto white = juce::Colours::white;
        setEnabled (compare.available.Get());
        setAlpha (compare.available.Get() ? 1.0f : 0.3f);

        if (compare.available.Get() && compare.comparing.Get())
            Show ("compare-active", {}, white.withAlpha (0.2f), white.withAlpha (0.3f),
                  "Restore the edited plugin state");
        else
            Show ("compare", juce::Colours::lightgrey, white, white,
                  compare.available.Get() ? "Compare with the last loaded preset" : "");
    }

    void Show (const char* pictureName, juce::Colour normal, juce::Colour over, juce::Colour down, const char* tip)
    {
        const auto picture = GetPicture (pictureName);
        setImages (false, false, true, picture, 1, normal, picture, 1, over, picture, 1, down);
        setTooltip (tip);
    }

    PluginPresetCompare& compare;
};
