#pragma once

#include "ui/controls/Fonts.h"
#include "ui/controls/Pictures.h"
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

    /** The size includes the card, if there is one. */
    template <class T, class... Arguments>
    T& Add (const juce::String& caption, int cellWidth, int cellHeight, Arguments&&... arguments)
    {
        auto& specimen = Keep<T> (std::forward<Arguments> (arguments)...);
        specimen.setSize (cellWidth - 2 * cardPadding, cellHeight - 2 * cardPadding);
        Place (specimen, caption);
        return specimen;
    }

    void Place (juce::Component& specimen, const juce::String& caption)
    {
        const auto size = specimen.getLocalBounds().expanded (cardPadding);
        if (size.getWidth() > GetRoomInRow())
            StartRow();

        specimen.setLookAndFeel (look);
        addAndMakeVisible (specimen);
        specimen.setTopLeftPosition (next.translated (cardPadding, cardPadding));
        if (cardPadding > 0)
            cards.push_back (size.withPosition (next));

        row.push_back ({ &specimen, texts.size() });
        texts.push_back ({ caption, next, false });
        bottom = std::max (bottom, next.y + size.getHeight() + captionDrop);
        AlignRow();

        next.x += size.getWidth() + gap;
        setSize (width, bottom + margin);
    }

    int GetRoomInRow() const { return width - margin - next.x; }

    void StartRow()
    {
        next = { margin, bottom + gap };
        row.clear();
    }

    void StartSection (const juce::String& title, juce::LookAndFeel& sectionLook)
    {
        look = &sectionLook;
        cardPadding = 0;
        bottom += 2 * gap + (texts.empty() ? 0 : gap / 2);
        texts.push_back ({ title, { margin, bottom }, true });
        bottom += ruleDrop;
        StartRow();
    }

    HWFocusable* focused = nullptr; // the specimen that shows the focus

    /** Unless it is 0, what follows in this section stands on black cards, as it does on a page. */
    int cardPadding = 0;

private:
    static constexpr int captionDrop = 24, ruleDrop = 12;

    struct Text
    {
        juce::String words;
        juce::Point<int> baseline;
        bool isHeading;
    };

    struct Cell
    {
        juce::Component* specimen;
        size_t caption;
    };

    /** The specimens of a row share their middle, and the captions their baseline. */
    void AlignRow()
    {
        for (const auto& [specimen, caption] : row)
        {
            specimen->setTopLeftPosition (specimen->getX(),
                                          (next.y + bottom - captionDrop - specimen->getHeight()) / 2);
            texts[caption].baseline.y = bottom;
        }
    }

    void PaintBackground (juce::Graphics& g) override
    {
        g.fillAll (juce::Colour (TouchColours::Palette::Coal));
        g.setColour (juce::Colours::black);
        for (const auto card : cards)
            g.fillRect (card);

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
    std::vector<juce::Rectangle<int>> cards;
    std::vector<Cell> row;
    juce::LookAndFeel* look = nullptr;
    juce::Point<int> next;
    int bottom = 0;
};

void AddDesktopControls (Sheet&);
void AddTouchControls (Sheet&);

/** Stands in for a product's artwork, which comes in two sizes. */
inline juce::Image DrawArtwork (int width, int height, const std::function<void (juce::Graphics&)>& draw)
{
    const auto drawAt = [=] (int zoom)
    {
        juce::Image image (juce::Image::ARGB, zoom * width, zoom * height, true);
        juce::Graphics g (image);
        g.addTransform (juce::AffineTransform::scale (float (zoom)));
        draw (g);
        return image;
    };
    auto artwork = drawAt (1);
    AttachDoubleSize (artwork, [twin = drawAt (2)] { return twin; });
    return artwork;
}

/** A knob in so many frames, one below the other. */
juce::Image DrawKnobStrip (int size, int numFrames);
