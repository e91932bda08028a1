# juce_once: JUCE's modules, compiled a single time for the libraries, the tests, the tools and the plug-in.

find_package(JUCE 7.0.5 CONFIG REQUIRED)
find_package(PkgConfig REQUIRED)

# Debian's JUCE comes without its own copies of these.
pkg_check_modules(JUCE_SYSTEM_LIBRARIES REQUIRED IMPORTED_TARGET flac libcurl libjpeg libpng zlib)

add_library(juce_once STATIC)
target_compile_options(juce_once PRIVATE -w)
target_link_libraries(juce_once PRIVATE PkgConfig::JUCE_SYSTEM_LIBRARIES)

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
    JUCE_USE_CURL=1
    JUCE_USE_OGGVORBIS=0
    JUCE_VST3_CAN_REPLACE_VST2=0
    JUCE_WEB_BROWSER=0)

spindra_precompile(juce_headers USES juce_once HEADERS <juce_audio_processors/juce_audio_processors.h>)

# JUCE 7.0.5's VST3 wrapper copies a vector in every block, an allocation on the audio thread. The target gets that
# header with a reference in its place.
function(spindra_mend_vst3_wrapper target)
    set(header juce_audio_processors/format_types/juce_VST3Common.h)
    file(READ ${JUCE_MODULES_DIR}/${header} text)
    string(REPLACE "const auto mapping = map[busIndex];" "const auto& mapping = map[busIndex];" text "${text}")
    file(WRITE ${CMAKE_BINARY_DIR}/Mended.tmp "${text}")
    configure_file(${CMAKE_BINARY_DIR}/Mended.tmp mended/${header} COPYONLY) # touched only when it differs
    target_include_directories(${target} BEFORE PRIVATE ${CMAKE_BINARY_DIR}/mended)
endfunction()
