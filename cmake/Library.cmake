# spindra_library(<name> <folder> [RECURSE] [JUCE] [WITHOUT <file>...] [USES <library>...])
#
# The static library of one folder under source/. It links only what it USES, so a call into a folder further up
# is an undefined symbol in that folder's tests. JUCE marks folders in which nearly every file includes the framework.
function(spindra_library name folder)
    cmake_parse_arguments(ARG "RECURSE;JUCE" "" "WITHOUT;USES" ${ARGN})
    set(folder ${PROJECT_SOURCE_DIR}/source/${folder})

    if(ARG_RECURSE)
        file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    else()
        file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    endif()
    foreach(file ${ARG_WITHOUT})
        list(REMOVE_ITEM sources ${folder}/${file})
    endforeach()
    if(NOT sources)
        set(sources ${CMAKE_BINARY_DIR}/JuceHeaders.cpp)
    endif()

    add_library(${name} STATIC ${sources})
    target_link_libraries(${name} PUBLIC ${ARG_USES})
    if(ARG_JUCE)
        spindra_use_juce_headers(${name})
    endif()
endfunction()

# spindra_objects(<name> FILES <file>... [USES <library>...])
#
# Files that are called from folders below their own. They go into every program that links <name> as object files.
function(spindra_objects name)
    cmake_parse_arguments(ARG "" "" "FILES;USES" ${ARGN})
    list(TRANSFORM ARG_FILES PREPEND ${PROJECT_SOURCE_DIR}/source/)
    file(GLOB ARG_FILES CONFIGURE_DEPENDS ${ARG_FILES})
    if(NOT ARG_FILES)
        set(ARG_FILES ${CMAKE_BINARY_DIR}/JuceHeaders.cpp)
    endif()

    add_library(${name}_objects OBJECT ${ARG_FILES})
    target_link_libraries(${name}_objects PUBLIC ${ARG_USES})
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE $<TARGET_OBJECTS:${name}_objects> ${name}_objects)
endfunction()
