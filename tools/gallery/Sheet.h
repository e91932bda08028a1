#pragma once

#include "ui/controls/Fonts.h"
#include "ui/touch/Input.h"

/** A sheet of specimens under headings, flowing like words on a page. Each has a caption below it. */
class Sheet : public TouchHWFocusablesContainer
{
public:
    static constexpr int width = 2080, margin = 48, gap = 32;

    Sheet() { setOpaque (true); }

    ~Sheet() override
    {
        while (! kept.empty()) // later things may refer to earlier ones
            kept.pop_back();
    }

    /** Makes something that lives as long as the sheet. */
    template <class T, class... Arguments>
    T& Keep (Arguments&&... arguments)
    {
        auto object = std::make_shared<T> (std::forward<Arguments> (arguments)...);
        kept.push_back (object);
        return *object;
    }

    template <class T, class... Arguments>
    T& Add (const juce::String& caption, int specimenWidth, int specimenHeight, Arguments&&... arguments)
    {
        auto& specimen = Keep<T> (std::forward<Arguments> (arguments)...);
        specimen.setSize (specimenWidth, specimenHeight);
        Place (specimen, caption);
        return specimen;
    }

    void Place (juce::Component& specimen, const juce::String& caption)
    {
        const auto size = specimen.getLocalBounds();
        if (next.x + size.getWidth() > width - margin)
            StartRow();

        specimen.setLookAndFeel (look);
        addAndMakeVisible (specimen);
        specimen.setTopLeftPosition (next);
        texts.push_back ({ caption, next, false });
        bottom = std::max (bottom, next.y + size.getHeight() + captionDrop);
        for (auto i = firstOfRow; i < texts.size(); ++i)
            texts[i].baseline.y = bottom;

        next.x += size.getWidth() + gap;
        setSize (width, bottom + margin);
    }

    void StartRow()
    {
        next = { margin, bottom + gap };
        firstOfRow = texts.size();
    }

    void StartSection (const juce::String& title, juce::LookAndFeel& sectionLook)
    {
        look = &sectionLook;
        bottom += 2 * gap + (texts.empty() ? 0 : gap / 2);
        texts.push_back ({ title, { margin, bottom }, true });
        bottom += ruleDrop;
        StartRow();
    }

    HWFocusable* focused = nullptr; // the specimen that shows the focus

private:
    static constexpr int captionDrop = 24, ruleDrop = 12;

    struct Text
    {
        juce::String words;
        juce::Point<int> baseline;
        bool isHeading;
    };

    void PaintBackground (juce::Graphics& g) override
    {
        g.fillAll (juce::Colour (TouchColours::Palette::Coal));
        for (const auto& [words, baseline, isHeading] : texts)
        {
            g.setColour (isHeading ? TouchColours::ValueText : TouchColours::LabelTextGrey.brighter (0.4f));
            g.setFont (FontsCache::GetRobotoFont (isHeading ? FontStyle::light : FontStyle::regular,
                                                  isHeading ? 28.0f : 14.0f));
            g.drawSingleLineText (words, baseline.x, baseline.y);
            g.setColour (TouchColours::MenuSeparator);
            if (isHeading)
                g.fillRect (margin, baseline.y + ruleDrop, width - 2 * margin, 1);
        }
    }

    std::vector<std::shared_ptr<void>> kept;
    std::vector<Text> texts;
    juce::LookAndFeel* look = nullptr;
    juce::Point<int> next;
    int bottom = 0;
    size_t firstOfRow = 0; // the captions of a row share one baseline
};

void AddDesktopControls (Sheet&);
void AddTouchControls (Sheet&);

/** Stands in for a product's artwork: a knob in so many frames, one below the other. */
juce::Image DrawKnobStrip (int size, int numFrames);
