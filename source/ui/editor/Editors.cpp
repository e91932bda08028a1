#include "ui/editor/Editors.h"

#include "ui/widgets/PageComplaint.h"
#include "wrapper/Paths.h"
#include "wrapper/Product.h"
#include "wrapper/Settings.h"

namespace
{
using Toolbar = PluginWrapperEditorToolbar;

constexpr auto scaleKey = "GUI Scale";

/** The settings file is anybody's to edit, and an editor of scale 0 has no menu to get out of that. */
float ReadScale (const juce::PropertySet& settings)
{
    const auto scale = float (settings.getDoubleValue (scaleKey, 1));
    return scale >= Toolbar::scales.front() && scale <= Toolbar::scales.back() ? scale : 1.0f;
}

/** The main screen, less room for the host's own title bar and buttons, which it enlarges like the editor. */
juce::Rectangle<int> GetLargestWindow (const juce::Component& editor)
{
    constexpr int hostsFrame = 100;
    const auto* display = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay();
    const auto screen = display != nullptr ? display->userArea : juce::Rectangle (1920, 1080);
    const auto hostsScale = juce::Component::getApproximateScaleFactorForComponent (&editor);
    return (screen / hostsScale).withTrimmedBottom (hostsFrame);
}
} // namespace

PluginWrapperEditorWithToolbar::PluginWrapperEditorWithToolbar (PluginWrapper& wrapper, ThreadQueues& queues,
                                                                juce::ApplicationProperties& properties,
                                                                PluginWrapperUpdateChecker& updateChecker,
                                                                Analytics::Session& analytics)
    : AudioProcessorEditor (*wrapper.GetPlugin()), toolbar (wrapper, queues, updateChecker), settings (properties),
      aboutBox (KR27Utils::GetStandaloneAppVersionString(), Product::name,
                wrapper.GetPluginDescription().manufacturerName, Product::version, analytics,
                *settings.getUserSettings())
{
    toolbar.scale.Set (ReadScale (*settings.getUserSettings()));
    toolbar.scale.Connect (*this,
                           [this] (float scale) { StoreSetting (*settings.getUserSettings(), scaleKey, scale); });
    toolbar.scale.Connect (&PluginWrapperEditorWithToolbar::CreateUIatCurrentScale, this);
    toolbar.aboutChosen.Connect (*this, [this] { aboutBox.show (this); });
    addAndMakeVisible (toolbar);
    setOpaque (true);
}

// A menu is a window of its own, which would stay on the screen and keep the mouse from all other editors.
PluginWrapperEditorWithToolbar::~PluginWrapperEditorWithToolbar() { juce::PopupMenu::dismissAllActiveMenus(); }

void PluginWrapperEditorWithToolbar::ShowView (juce::Viewport& newView, int width, int height)
{
    view = &newView;
    contentWidth = width;
    contentHeight = height;
    addAndMakeVisible (newView);
    FitScreen();
}

void PluginWrapperEditorWithToolbar::setScaleFactor (float hostsScale)
{
    AudioProcessorEditor::setScaleFactor (hostsScale);
    FitScreen();
}

void PluginWrapperEditorWithToolbar::FitScreen()
{
    // What is cut off in one direction needs room for a scroll bar in the other.
    const auto largest = GetLargestWindow (*this);
    auto width = contentWidth;
    auto height = Toolbar::height + notice.GetHeightFor (width, highestNotice) + contentHeight;
    if (width > largest.getWidth())
        height += view->getScrollBarThickness();
    if (height > largest.getHeight())
        width += view->getScrollBarThickness();

    setSize (std::min (width, largest.getWidth()), std::min (height, largest.getHeight()));
    resized(); // also for a new view of the old size
}

void PluginWrapperEditorWithToolbar::resized()
{
    auto area = getLocalBounds();
    toolbar.setBounds (area.removeFromTop (Toolbar::height));
    notice.setBounds (area.removeFromTop (notice.GetHeightFor (getWidth(), highestNotice)));
    if (view != nullptr)
        view->setBounds (area);
}

PluginWrapperScriptedUIEditor::PluginWrapperScriptedUIEditor (PluginWrapper& wrapper, ThreadQueues& threadQueues,
                                                              PageDescription pageDescription,
                                                              PluginWrapperUpdateChecker& updateChecker,
                                                              juce::ApplicationProperties& properties,
                                                              float scaleOfTheFile, Analytics::Session& analytics)
    : PluginWrapperEditorWithToolbar (wrapper, threadQueues, properties, updateChecker, analytics),
      queues (threadQueues), model (queues, &wrapper), description (std::move (pageDescription)),
      pageScale (scaleOfTheFile)
{
    PluginWrapperScriptedUIEditor::CreateUIatCurrentScale (toolbar.scale.Get());
}

// The user's last edits may still be on their way to the plug-in.
PluginWrapperScriptedUIEditor::~PluginWrapperScriptedUIEditor() { queues.RunQueues(); }

void PluginWrapperScriptedUIEditor::CreateUIatCurrentScale (float scale)
{
    constexpr int widthWithoutTabs = 400;

    {
        const PageComplaints collector (description.GetComplaints());

        // The old page goes only when the new one stands, so that the elements and what they hold live through the
        // change.
        page = std::make_unique<GuiScriptablePage> (PageDescription::WithScale (description, scale * pageScale), model,
                                                    PageDescription::everyTab, nullptr);
    }
    notice.Show (*this, description.GetComplaints().joinIntoString ("\n"));

    // One tab is in sight. Only at that width does the page know whether it needs the height of a scroll bar.
    auto& pageView = page->GetComponent();
    const auto width = page->GetPageBounds().isEmpty() ? widthWithoutTabs : page->GetPageBounds().getWidth();
    pageView.setSize (width, pageView.getHeight());
    ShowView (pageView, width, page->GetMinHeight());

    model.InitialiseModifiers (description);
}

PluginWrapperWrappedNativeEditor::PluginWrapperWrappedNativeEditor (PluginWrapper& wrapper, ThreadQueues& queues,
                                                                    std::unique_ptr<juce::AudioProcessorEditor> editor,
                                                                    PluginWrapperUpdateChecker& updateChecker,
                                                                    juce::ApplicationProperties& properties,
                                                                    Analytics::Session& analytics)
    : PluginWrapperEditorWithToolbar (wrapper, queues, properties, updateChecker, analytics),
      followsScale (IsBrasmoorSynthPlugin (wrapper.GetPluginDescription())), nativeEditor (std::move (editor))
{
    viewport.setViewedComponent (nativeEditor.get(), false);
    nativeEditor->addComponentListener (this);
    PluginWrapperWrappedNativeEditor::CreateUIatCurrentScale (toolbar.scale.Get());
}

void PluginWrapperWrappedNativeEditor::CreateUIatCurrentScale (float scale)
{
    if (auto* resizable = dynamic_cast<ResizableNativeEditor*> (nativeEditor.get());
        resizable != nullptr && followsScale)
        resizable->SetScale (scale);

    SetViewportSize();
}

void PluginWrapperWrappedNativeEditor::componentMovedOrResized (juce::Component&, bool, bool wasResized)
{
    if (wasResized)
        SetViewportSize();
}

BrokenAudioProcessorEditor::BrokenAudioProcessorEditor (PluginWrapper& wrapper)
    : AudioProcessorEditor (*wrapper.GetPlugin()),
      label ({}, juce::String ("This ") + Product::name + " installation is corrupted.\n Please re-install.")
{
    label.setColour (juce::Label::textColourId, juce::Colours::white);
    label.setFont (FontsCache::GetRobotoFont (FontStyle::regular, 16));
    label.setJustificationType (juce::Justification::centred);
    addAndMakeVisible (label);
    setSize (400, 400);
}
