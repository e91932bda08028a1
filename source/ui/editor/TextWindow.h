// The about box: a small window inside the editor.
#pragma once

#include "ui/controls/LookAndFeel.h"
#include "wrapper/Analytics.h"

/** A light panel with a text and an OK button. It can be dragged about inside its parent. */
class SimpleTextWindow : public juce::Component
{
public:
    SimpleTextWindow (int width, int height);

    virtual void show (juce::Component* parent);
    void dismiss();

    void paint (juce::Graphics&) override;
    void resized() override;
    void parentSizeChanged() override;
    void mouseDown (const juce::MouseEvent& event) override { dragger.startDraggingComponent (this, event); }
    void mouseDrag (const juce::MouseEvent& event) override { dragger.dragComponent (this, event, &constrainer); }
    bool keyPressed (const juce::KeyPress&) override;

protected:
    juce::TextLayout textLayout;
    juce::Rectangle<int> textArea;

private:
    struct Button : juce::Button
    {
        Button() : juce::Button ("OK") {}
        void paintButton (juce::Graphics&, bool over, bool down) override;
    };

    juce::ComponentBoundsConstrainer constrainer;
    juce::ComponentDragger dragger;
    Button okButton;
};

/** A plain tick box and small text, for the light panel. */
class AboutWindowLookAndFeel : public ZunLookAndFeel
{
public:
    void drawTickBox (juce::Graphics&, juce::Component&, float x, float y, float width, float height, bool ticked, bool,
                      bool, bool) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool over, bool down) override;
};

/** Names the product, and lets the user refuse the usage statistics. */
class AboutWindow : public SimpleTextWindow
{
public:
    AboutWindow (const juce::String& standaloneVersion, const juce::String& productName,
                 const juce::String& manufacturer, const juce::String& version, Analytics::Session&,
                 juce::PropertiesFile& settings);

    void show (juce::Component* parent) override;

    static juce::AttributedString CreateString (const juce::String& standaloneVersion, const juce::String& productName,
                                                const juce::String& manufacturer, const juce::String& version);

private:
    void StoreChoice();

    Analytics::Session& analytics;
    juce::PropertiesFile& settings;
    AboutWindowLookAndFeel look;
    juce::ToggleButton allowStatistics { "Allow collection of usage and performance data" };
};
