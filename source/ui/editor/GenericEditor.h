#pragma once

#include "ui/editor/Notice.h"
#include "ui/editor/ParameterListLook.h"
#include "wrapper/PluginWrapper.h"

/** The editor without a page: a row for every visible parameter, in sections by group, in columns of 400 pixels. */
class ZunGenericAudioProcessorEditor : public juce::AudioProcessorEditor,
                                       private PluginWrapperListener,
                                       private juce::Timer
{
public:
    /** The notice stands above the list, and says why this editor opens in place of the page. */
    explicit ZunGenericAudioProcessorEditor (PluginWrapper*, const juce::String& notice = {});
    ~ZunGenericAudioProcessorEditor() override;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    class Row;

    void RebuildPanels();
    void Fill (juce::PropertyPanel&);
    bool RefreshChangedRows();

    void OnPluginParameterChanged (PluginWrapper*, int index, float, float) override;
    void PluginStateChanged (PluginWrapper*) override { rebuildPending = true; }
    void timerCallback() override;

    PluginWrapper& wrapper;
    ParameterListLook look;
    EditorNotice notice;
    juce::OwnedArray<juce::PropertyPanel> panels;
    std::multimap<int, Row*> rowsByParameter;

    // All that the audio thread touches. It wakes nobody; the timer looks.
    std::vector<std::atomic<bool>> changePending;
    std::atomic<bool> rebuildPending { false };
};
