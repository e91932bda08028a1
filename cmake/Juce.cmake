# juce_once: JUCE's modules, compiled a single time for the libraries, the tests, the tools and the plug-in.

find_package(JUCE 7.0.5 CONFIG REQUIRED)
find_package(PkgConfig REQUIRED)

# Debian's JUCE comes without its own copies of these.
pkg_check_modules(JUCE_SYSTEM_LIBRARIES REQUIRED IMPORTED_TARGET libpng zlib)
set_target_properties(pkgconfig_JUCE_IMG_LINUX_DEPS PROPERTIES INTERFACE_LINK_LIBRARIES "") # with the shared libjpeg

add_library(juce_once STATIC)
target_compile_options(juce_once PRIVATE -w -fno-sanitize=undefined) # its own code is not ours to check
target_link_libraries(juce_once PRIVATE juce_archives PkgConfig::JUCE_SYSTEM_LIBRARIES)

# A module hands its sources to every target that links it, and the plug-in's wrapper links some by itself.
# Taking the sources away from the modules leaves this library as their only home.
foreach(module core events data_structures graphics gui_basics gui_extra audio_basics audio_formats audio_processors)
    get_target_property(sources juce_${module} INTERFACE_SOURCES)
    set_target_properties(juce_${module} PROPERTIES INTERFACE_SOURCES "")
    target_sources(juce_once PRIVATE ${sources})
    target_link_libraries(juce_once PUBLIC juce::juce_${module})
endforeach()

target_compile_definitions(juce_once PUBLIC
    JUCE_DISPLAY_SPLASH_SCREEN=0
    JUCE_STANDALONE_APPLICATION=0
    JUCE_USE_CURL=0
    JUCE_USE_OGGVORBIS=0
    JUCE_VST3_CAN_REPLACE_VST2=0
    JUCE_WEB_BROWSER=0)

spindra_precompile(juce_headers USES juce_once HEADERS <juce_audio_processors/juce_audio_processors.h>)

# spindra_mend_juce_file(<path> <wrong> <right>...)
#
# Replaces each wrong text in a file of JUCE's modules by the right one, in a copy that the build takes instead: a call for
# each fault. Stops where the file lacks a text: this JUCE has other faults then, or the same in other words.
function(spindra_mend_juce_file path)
    get_property(text GLOBAL PROPERTY "mended ${path}")
    if(NOT text)
        file(READ ${JUCE_MODULES_DIR}/${path} text)
        set_property(GLOBAL APPEND PROPERTY spindra_mended_files ${path})
    endif()
    math(EXPR last "${ARGC} - 1")
    foreach(right RANGE 2 ${last} 2)
        math(EXPR wrong "${right} - 1")
        string(FIND "${text}" "${ARGV${wrong}}" place)
        if(place EQUAL -1)
            message(FATAL_ERROR "JUCE's ${path} lacks what is to be mended here: ${ARGV${wrong}}")
        endif()
        string(REPLACE "${ARGV${wrong}}" "${ARGV${right}}" text "${text}")
    endforeach()
    set_property(GLOBAL PROPERTY "mended ${path}" "${text}")
endfunction()

# Writes the copies into the build's folder "mended", once all is mended.
function(spindra_write_mended_files)
    get_property(paths GLOBAL PROPERTY spindra_mended_files)
    foreach(path IN LISTS paths)
        get_property(text GLOBAL PROPERTY "mended ${path}")
        file(WRITE ${CMAKE_BINARY_DIR}/Mended.tmp "${text}")
        configure_file(${CMAKE_BINARY_DIR}/Mended.tmp mended/${path} COPYONLY) # touched only when it differs
    endforeach()
endfunction()
cmake_language(DEFER CALL spindra_write_mended_files)

set(x11 juce_gui_basics/native/x11/juce_linux_XWindowSystem.cpp)

# On Linux each click gives the keyboard to the editor. A key that no control uses is the host's, as are those of its
# transport: it goes on to the next window outside that takes keys, unless it was sent from there.
spindra_mend_juce_file(${x11}
    "peer->handleKeyPress (keyCode, unicodeChar);" "{
        auto window = peer->getParentWindow();
        if (peer->handleKeyPress (keyCode, unicodeChar) || keyEvent.send_event)
            return;

        auto* x11 = X11Symbols::getInstance();
        XWindowSystemUtilities::ScopedXLock lock;
        XWindowAttributes attributes;
        while (window != 0 && x11->xGetWindowAttributes (display, window, &attributes) != 0)
        {
            if ((attributes.all_event_masks & KeyPressMask) != 0)
            {
                XEvent event;
                event.xkey = keyEvent;
                event.xkey.window = window;
                x11->xSendEvent (display, window, False, KeyPressMask, &event);
                event.type = KeyRelease;
                x11->xSendEvent (display, window, False, KeyReleaseMask, &event);
                x11->xFlush (display);
                return;
            }

            ::Window root, *children = nullptr;
            uint32 numChildren;
            x11->xQueryTree (display, window, &root, &window, &children, &numChildren);
            makeXFreePtr (children);
        }
    }")

# Some window managers move the keyboard away and back at each click. The value that the click has opened then keeps it,
# where JUCE would hand it to the control before.
spindra_mend_juce_file(${x11}
    "peer->handleFocusGain();" "if (! peer->getComponent().hasKeyboardFocus (true))
            peer->handleFocusGain();")

# A host may hide the editor while a knob is held, and the button goes up over another window, where JUCE would go on
# turning the knob. Here the pointer lets go as it leaves the hidden window, and whenever an event says that no button is
# down. That may be in the next editor: if it opens under a pointer that stands still, JUCE would lose the first click, and
# if the pointer moves there, JUCE would put it into a corner of what it meets, as it does within a knob that is let go.
spindra_mend_juce_file(${x11}
    "ModifierKeys::currentModifiers = ModifierKeys::currentModifiers.withOnlyMouseButtons().withFlags (keyMods);"
    "if ((status & (Button1Mask | Button2Mask | Button3Mask)) == 0)
        ModifierKeys::currentModifiers = {};
    ModifierKeys::currentModifiers = ModifierKeys::currentModifiers.withOnlyMouseButtons().withFlags (keyMods);"
    "// Suppress the normal leave" "XWindowAttributes window;
    if (ModifierKeys::currentModifiers.isAnyMouseButtonDown()
        && X11Symbols::getInstance()->xGetWindowAttributes (display, leaveEvent.window, &window) != 0
        && window.map_state != IsViewable)
        ModifierKeys::currentModifiers = ModifierKeys::currentModifiers.withoutMouseButtons();

    // Suppress the normal leave"
    "if (! ModifierKeys::currentModifiers.isAnyMouseButtonDown())
    {
        updateKeyModifiers ((int) enterEvent.state);"
    "updateKeyModifiers ((int) enterEvent.state);
    if (! ModifierKeys::currentModifiers.isAnyMouseButtonDown())
    {
        Desktop::getInstance().getMainMouseSource().enableUnboundedMouseMovement (false);")

# Of two windows JUCE puts the wrong one behind the other: the question whether a file may be replaced behind the file
# window that asks it.
spindra_mend_juce_file(${x11}
    "{ topLevelA, topLevelB }" "{ topLevelB, topLevelA }")

# JUCE asks the X server about windows of others, such as the one that has the keyboard. If that closes meanwhile, the answer
# is an error, at which GTK ends the host. Before Xlib tells the process of an error, it asks the connection what to make of
# it: nothing, for JUCE's own. So its test of shared memory needs no handler in the place of the host's, either.
spindra_mend_juce_file(${x11}
    "// Create a context to store" "using Trap = int (*) (::Display*, XErrorEvent*, void*);
    const auto setTrap = (Trap (*) (::Display*, int, Trap)) DynamicLibrary (\"libX11.so.6\").getFunction (\"XESetWireToError\");
    for (int error = 1; setTrap != nullptr && error < 256; ++error)
        setTrap (display, error, [] (::Display* d, XErrorEvent* e, void*) { return XSHMHelpers::errorTrapHandler (d, e); });

    // Create a context to store"
    "auto oldHandler = X11Symbols::getInstance()->xSetErrorHandler (errorTrapHandler);" ""
    "X11Symbols::getInstance()->xSetErrorHandler (oldHandler);" "")

# One place of the parent window serves all editors, so the wheel over one would turn what lies there in another.
spindra_mend_juce_file(juce_gui_basics/native/juce_linux_Windowing.cpp
    "auto physicalBounds = XWindowSystem::getInstance()->getWindowBounds (windowH, parentWindow);"
    "auto physicalBounds = XWindowSystem::getInstance()->getWindowBounds (windowH, parentWindow);
        parentScreenPosition = XWindowSystem::getInstance()->getPhysicalParentScreenPosition();"
    "physicalParentPosition = XWindowSystem::getInstance()->getPhysicalParentScreenPosition();"
    "physicalParentPosition = parentScreenPosition;"
    "::Window windowH = {}, parentWindow = {};" "::Window windowH = {}, parentWindow = {};
    Point<int> parentScreenPosition;")

# An alert gives the keyboard to its first button, though the user is asked for a text.
spindra_mend_juce_file(juce_gui_basics/windows/juce_AlertWindow.cpp
    "ed->setSelectAllWhenFocused (true);" "ed->setSelectAllWhenFocused (true);
    ed->setExplicitFocusOrder (1);")

# A child process that was read from closes its pipe twice. Meanwhile another thread of the host may have opened a file,
# which would be closed instead.
spindra_mend_juce_file(juce_core/native/juce_posix_SharedCode.h
    "if (pipeHandle != 0)" "else if (pipeHandle != 0)")

# The copy of a module's main file takes the mended files beside it, and the others from the module's folder. It ends with
# the list of them: Ninja and ccache know which files it took the last time, but not that a new one stands in front.
get_target_property(sources juce_once SOURCES)
get_property(mended_files GLOBAL PROPERTY spindra_mended_files)
list(JOIN mended_files "\n// " mended_files)
foreach(module juce_core juce_gui_basics)
    set(main_file ${module}/${module}.cpp)
    file(READ ${JUCE_MODULES_DIR}/${main_file} text)
    file(WRITE ${CMAKE_BINARY_DIR}/Mended.tmp "${text}\n// ${mended_files}\n")
    configure_file(${CMAKE_BINARY_DIR}/Mended.tmp mended/${main_file} COPYONLY)
    list(TRANSFORM sources REPLACE "^${JUCE_MODULES_DIR}/${main_file}$" "${CMAKE_BINARY_DIR}/mended/${main_file}")
    target_include_directories(juce_once PRIVATE ${JUCE_MODULES_DIR}/${module})
endforeach()
set_target_properties(juce_once PROPERTIES SOURCES "${sources}")

# The target gets JUCE 7.0.5's VST3 wrapper without these faults.
function(spindra_mend_vst3_wrapper target)
    set(common juce_audio_processors/format_types/juce_VST3Common.h)
    set(wrapper juce_audio_plugin_client/VST3/juce_VST3_Wrapper.cpp)

    # It copies a vector in every block, an allocation on the audio thread.
    spindra_mend_juce_file(${common}
        "const auto mapping = map[busIndex];" "const auto& mapping = map[busIndex];")

    # It is silent when it gets more channels than it asked for, as on Ardour's mono tracks.
    spindra_mend_juce_file(${common}
        "mapIterator->size() != it->numChannels" "mapIterator->size() > it->numChannels"
        "auto& bus = data.outputs[i];" "auto& bus = data.outputs[i];
                for (int spare = (int) mapping.size(); spare < bus.numChannels; ++spare)
                    FloatVectorOperations::clear (getAudioBusPointer (detail::Tag<FloatType>{}, bus)[spare], data.numSamples);")

    # Without an editor it has no use for the display. Xlib ends each process that is connected to one that closes, such as an
    # export on a server whose user has gone.
    spindra_mend_juce_file(juce_audio_plugin_client/utility/juce_LinuxMessageThread.h
        "XWindowSystem::getInstance();" "")

    # While no editor is open, it looks for messages a thousand times a second, at the expense of a laptop's battery. Here
    # it sleeps until one comes, and looks up now and then, since it may have to end. The wrapper includes the same header,
    # which has no guard.
    spindra_mend_juce_file(juce_audio_plugin_client/utility/juce_LinuxMessageThread.h
        "#if JUCE_LINUX || JUCE_BSD" "#if JUCE_LINUX || JUCE_BSD
#include <poll.h>
#include \"juce_events/native/juce_linux_EventLoopInternal.h\""
        "Thread::sleep (1);" "{
                std::vector<pollfd> sources;
                for (const auto source : LinuxEventLoopInternal::getRegisteredFds())
                    sources.push_back ({ source, POLLIN, 0 });
                poll (sources.data(), sources.size(), 20);
            }")
    spindra_mend_juce_file(${wrapper} "#include \"juce_events/native/juce_linux_EventLoopInternal.h\"" "")

    # What the mends below call.
    spindra_mend_juce_file(${wrapper}
        "static thread_local bool inParameterChangedCallback = false;"
        "static thread_local bool inParameterChangedCallback = false;

} // namespace juce
bool ExpectsBlocks (const juce::AudioProcessor&);
void AutomateParameter (juce::AudioProcessor&, int index, float value, int frame, bool isLastInBlock);
namespace juce
{")

    # It takes only the last point of a block's automation, and that at the block's beginning. And it hands it on under a
    # lock that the message thread keeps while the host takes an edit, so a block could wait for that. The processor
    # takes each point at its frame, and tells its own listeners without a lock.
    spindra_mend_juce_file(${wrapper}
        "processParameterChanges (*data.inputParameterChanges);"
        "processParameterChanges (*data.inputParameterChanges, data.numSamples);"
        "void processParameterChanges (Vst::IParameterChanges& paramChanges)"
        "void processParameterChanges (Vst::IParameterChanges& paramChanges, int numSamples)"
        "if (const auto change = getPointFromQueue (paramQueue, numPoints - 1))"
        "for (Steinberg::int32 point = 0; point < numPoints; ++point)
                if (const auto change = getPointFromQueue (paramQueue, point))"
        "setValueAndNotifyIfChanged (*param, (float) change->value);" "{
                            const auto index = param->getParameterIndex();
                            const auto value = (float) change->value;
                            const auto frame = jlimit (0, numSamples, (int) change->offsetSamples);

                            if (index < 0)
                                param->setValue (value);
                            if (index >= 0 || param == comPluginInstance->getBypassParameter())
                                AutomateParameter (*pluginInstance, index, value, frame, point + 1 == numPoints);
                        }")

    # It announces new values from inside setComponentState, where Ardour then waits for a lock that it holds itself. Here
    # that goes with the display update that follows a loaded state a little later, and only if a value is new: Qtractor
    # answers by saving the state and restoring it, which would go on without an end. The controller first looks at the
    # old values, since a host may automate without telling it.
    spindra_mend_juce_file(${wrapper}
        "bool inSetState = false;" "bool inSetState = false; std::atomic<int32> laterFlags { 0 };"
        "setParamNormalized (vstParamId, paramValue);"
        "const auto valueBefore = (float) getParamNormalized (vstParamId);
                setParamNormalized (vstParamId, paramValue);
                if ((float) getParamNormalized (vstParamId) != valueBefore)
                    laterFlags = Vst::kParamValuesChanged;"
        "if (auto* handler = getComponentHandler())
            handler->restartComponent (Vst::kParamValuesChanged);" ""
        "FUnknownPtr<IBStream> stateRefHolder (state);" "if (juceVST3EditController != nullptr)
            juceVST3EditController->setComponentState (state);

        FUnknownPtr<IBStream> stateRefHolder (state);"
        "int32 flags = 0;" "int32 flags = laterFlags.exchange (0);")

    # It listens to the processor while it still fills its list of parameters, which the message thread walks at each
    # change. Here it listens once the list is whole.
    spindra_mend_juce_file(${wrapper}
        "pluginInstance->addListener (this);" ""
        "audioProcessorChanged (pluginInstance, ChangeDetails().withParameterInfoChanged (true));"
        "audioProcessorChanged (pluginInstance, ChangeDetails().withParameterInfoChanged (true));
            pluginInstance->addListener (this);")

    # At a new scale it gives the editor its old size back, a little larger each time. Here the editor decides, which knows
    # what the screen has room for.
    spindra_mend_juce_file(${wrapper}
        "pluginEditor->setBounds (prevEditorBounds.withPosition (0, 0));" "")

    # It opens an editor at the scale of the last one, though the host has just named another.
    spindra_mend_juce_file(${wrapper}
        "StoredScaleFactor{}.withInternal (owner->" "scaleFactor.withInternal (owner->")

    # At a new size it enlarges the host's window, and leaves the editor's own in it to the host. Qtractor doesn't do that.
    spindra_mend_juce_file(${wrapper}
        "owner.plugFrame->resizeView (&owner, &newSize);" "setBounds (editorBounds.withPosition (0, 0));
                            owner.plugFrame->resizeView (&owner, &newSize);")

    # Behind the plug-in's state it keeps the host's bypass, and believes whatever length and values stand there. Where they
    # are damaged, it would read beyond the state, or for minutes.
    spindra_mend_juce_file(${wrapper}
        "if (magic == kJucePrivateDataIdentifier)" "MemoryOutputStream expected;
            writeJucePrivateStateInformation (expected);
            const auto sizeOfAll = expected.getDataSize() + 2 * sizeof (uint64) + jucePrivDataIdentifierSize;

            if (magic == kJucePrivateDataIdentifier && size >= sizeOfAll
                && ByteOrder::littleEndianInt64 (magicStart - sizeof (uint64)) == expected.getDataSize())"
        "String magic (CharPointer_UTF8 (buffer + size - jucePrivDataIdentifierSize),"
        "const auto* magicStart = buffer + size - jucePrivDataIdentifierSize;
            String magic (CharPointer_UTF8 (magicStart),"
        "auto privateData = ValueTree::readFromData (data, static_cast<size_t> (sizeInBytes));
                setBypassed (static_cast<bool> (privateData.getProperty (\"Bypass\", var (false))));"
        "MemoryOutputStream bypassed;
                ValueTree (kJucePrivateDataIdentifier, { { \"Bypass\", var (true) } }).writeToStream (bypassed);
                setBypassed (MemoryBlock (data, (size_t) sizeInBytes) == bypassed.getMemoryBlock());")

    # It tells the host of a program beyond the host's list, which takes it for the last one and loads that.
    spindra_mend_juce_file(${wrapper}
        "if (currentProgram != paramValue)"
        "if (currentProgram != paramValue && currentProgram < pluginInstance->getNumPrograms())"
        "const auto programValue = getProgramValueFromNormalised (v);" "if (v > 1)
                return false;
            const auto programValue = getProgramValueFromNormalised (v);")

    # Its editors lend the host's event loop to each other, and go on with one that is gone where a host closes them in
    # another order than JUCE expects. `HostLoops` does this here.
    spindra_mend_juce_file(${wrapper}
        "#include <unordered_map>" "#include <unordered_map>
 #include \"processor/HostLoops.h\""
        "SharedResourcePointer<EventHandler> eventHandler;" ""
        "eventHandler->registerHandlerForFrame (plugFrame);" "hostLoops.Follow (*this, plugFrame);"
        "eventHandler->unregisterHandlerForFrame (plugFrame);" "hostLoops.Leave (*this);"
        "REFCOUNT_METHODS (Vst::EditorView)" "REFCOUNT_METHODS (Vst::EditorView)

        ~JuceVST3Editor() override { removed(); }

        tresult PLUGIN_API setFrame (IPlugFrame* frame) override
        {
            if (isAttached())
                hostLoops.Follow (*this, frame);
            return EditorView::setFrame (frame);
        }")

    # An editor that is released after its instance still calls the processor, so it keeps that alive.
    spindra_mend_juce_file(${wrapper}
        "AudioProcessor& pluginInstance;" "AudioProcessor& pluginInstance;
        const VSTComSmartPtr<JuceAudioProcessor> processorOfInstance { owner->audioProcessor };")

    # While the song plays it leaves the values of the host's own controls to the next block. A host that has switched the
    # plug-in off meanwhile, or sends nothing while it stands, would save without them.
    spindra_mend_juce_file(${wrapper}
        "const auto willBeActive = (state != 0);" "const auto willBeActive = (state != 0);
        setProcessing (false);"
        "if (! state)
            getPluginInstance().reset();" "if (juceVST3EditController != nullptr)
            juceVST3EditController->vst3IsPlaying = false;

        if (! state)
            getPluginInstance().reset();"
        "if (! owner.vst3IsPlaying)" "if (! owner.vst3IsPlaying || ! ExpectsBlocks (*owner.getPluginInstance()))")

    # It empties its controller while the message thread may be calling that. Here this is a message, too. Waiting for the
    # other thread would not do, which may itself be waiting for the host.
    spindra_mend_juce_file(${wrapper}
        "if (auto* pluginInstance = getPluginInstance())
            pluginInstance->removeListener (this);

        audioProcessor = nullptr;

        return EditController::terminate();"
        "const auto empty = [this, untilThen = VSTComSmartPtr<JuceVST3EditController> (this)]
        {
            if (auto* pluginInstance = getPluginInstance())
                pluginInstance->removeListener (this);
            ownedParameterListeners.clear();
            parameters.removeAll();
            audioProcessor = nullptr;
        };

        setComponentHandler (nullptr);
        if (MessageManager::existsAndIsCurrentThread() || ! MessageManager::callAsync (empty))
            empty();
        return ComponentBase::terminate();")

    # It counts references in two steps, so that two threads might both delete the controller.
    spindra_mend_juce_file(${wrapper}
        "REFCOUNT_METHODS (ComponentBase)" "JUCE_DECLARE_VST3_COM_REF_METHODS
    std::atomic<int> refCount { 1 };")

    set_target_properties(juce_audio_plugin_client_VST3 PROPERTIES
        INTERFACE_SOURCES ${CMAKE_BINARY_DIR}/mended/${wrapper})

    target_include_directories(${target} BEFORE PRIVATE
        ${CMAKE_BINARY_DIR}/mended ${JUCE_MODULES_DIR}/juce_audio_plugin_client/VST3)
endfunction()
