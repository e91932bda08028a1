// The windows that a host can be given, but for the generic one.
#pragma once

#include "datamodel/ZunPluginDataModel.h"
#include "ui/editor/Notice.h"
#include "ui/editor/TextWindow.h"
#include "ui/editor/Toolbar.h"
#include "ui/pages/ScriptablePage.h"

/** The toolbar, the about box and the stored scale. A subclass fills the rest, and gives the editor its size. */
class PluginWrapperEditorWithToolbar : public juce::AudioProcessorEditor, public TypedSignalListener<void>
{
public:
    PluginWrapperEditorWithToolbar (PluginWrapper&, ThreadQueues&, juce::ApplicationProperties&,
                                    PluginWrapperUpdateChecker&, Analytics::Session&);
    ~PluginWrapperEditorWithToolbar() override;

    void paint (juce::Graphics& g) override { g.fillAll (GetEditorBackground()); }
    void resized() override;

    /** Where the host enlarges the editor, less of it has room on the screen. */
    void setScaleFactor (float hostsScale) override;

    /** Escape closes the about box also when the host's window has given the keyboard to another part. */
    bool keyPressed (const juce::KeyPress& key) override { return aboutBox.isShowing() && aboutBox.keyPressed (key); }

    PluginWrapperEditorToolbar toolbar;

protected:
    /** Called for every new scale, and by a subclass when it is constructed. */
    virtual void CreateUIatCurrentScale (float scale) = 0;

    /** Puts the view under toolbar and notice, with room for content of that size as far as the screen allows. */
    void ShowView (juce::Viewport&, int contentWidth, int contentHeight);

    EditorNotice notice;

private:
    static constexpr int highestNotice = 120;

    void FitScreen();

    juce::ApplicationProperties& settings;
    AboutWindow aboutBox;
    SafePointer<juce::Viewport> view;
    int contentWidth = 0, contentHeight = 0;
};

/** The product's page over the plug-in's data model. */
class PluginWrapperScriptedUIEditor : public PluginWrapperEditorWithToolbar
{
public:
    /** The description is valid. The page's scale is that at which its file is meant to be seen at 100 %. */
    PluginWrapperScriptedUIEditor (PluginWrapper&, ThreadQueues&, PageDescription, PluginWrapperUpdateChecker&,
                                   juce::ApplicationProperties&, float pageScale, Analytics::Session&);
    ~PluginWrapperScriptedUIEditor() override;

private:
    void CreateUIatCurrentScale (float scale) override;

    ThreadQueues& queues;
    ZunPluginDataModel model;
    PageDescription description;
    const float pageScale;
    std::unique_ptr<GuiScriptablePage> page;
};

/** An editor of a hosted plug-in that can change its size. */
class ResizableNativeEditor
{
public:
    virtual ~ResizableNativeEditor() = default;
    virtual void SetScale (float) = 0;
};

/** A hosted plug-in's own editor under the toolbar. */
class PluginWrapperWrappedNativeEditor : public PluginWrapperEditorWithToolbar, private juce::ComponentListener
{
public:
    PluginWrapperWrappedNativeEditor (PluginWrapper&, ThreadQueues&, std::unique_ptr<juce::AudioProcessorEditor>,
                                      PluginWrapperUpdateChecker&, juce::ApplicationProperties&, Analytics::Session&);
    ~PluginWrapperWrappedNativeEditor() override { nativeEditor->removeComponentListener (this); }

private:
    void CreateUIatCurrentScale (float scale) override;
    void SetViewportSize() { ShowView (viewport, nativeEditor->getWidth(), nativeEditor->getHeight()); }
    void componentMovedOrResized (juce::Component&, bool moved, bool wasResized) override;

    const bool followsScale;
    juce::Viewport viewport;
    const std::unique_ptr<juce::AudioProcessorEditor> nativeEditor;
};

/** All there is to see when the installed content belongs to another product. */
class BrokenAudioProcessorEditor : public juce::AudioProcessorEditor
{
public:
    explicit BrokenAudioProcessorEditor (PluginWrapper&);

    void paint (juce::Graphics& g) override { g.fillAll (GetEditorBackground()); }
    void resized() override { label.setBounds (getLocalBounds()); }

private:
    juce::Label label;
};
