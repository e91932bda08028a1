# spindra_library(<name> <folder> [RECURSE [EXCEPT <subfolder>]] [JUCE | KIT] [VECTORISE] [USES <library>...])
#
# The static library of one folder under source/. It links only what it USES, so a call into a folder further up
# is an undefined symbol in that folder's tests.
#   JUCE       nearly every file includes the framework, so its headers come precompiled
#   KIT        the same for the kit that plug-in types are written in
#   VECTORISE  sample loops that the compiler should run as several lanes, such as left and right
function(spindra_library name folder)
    cmake_parse_arguments(ARG "RECURSE;JUCE;KIT;VECTORISE" "EXCEPT" "USES" ${ARGN})
    set(folder ${PROJECT_SOURCE_DIR}/source/${folder})

    if(ARG_RECURSE)
        file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    else()
        file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    endif()
    if(ARG_EXCEPT)
        file(GLOB excepted ${folder}/${ARG_EXCEPT}/*.cpp)
        list(REMOVE_ITEM sources "" ${excepted})
    endif()

    add_library(${name} STATIC ${sources})
    target_link_libraries(${name} PUBLIC ${ARG_USES})
    if(ARG_VECTORISE AND NOT SPINDRA_SANITIZER)
        target_compile_options(${name} PRIVATE -O3)
    endif()
    if(ARG_JUCE)
        spindra_use_headers(${name} juce_headers)
        if(SPINDRA_JOIN_FILES) # the compiler spends more time on what these headers leave to each file than on the file
            set_target_properties(${name} PROPERTIES UNITY_BUILD ON UNITY_BUILD_BATCH_SIZE 6)
            target_compile_options(${name} PRIVATE -Wno-subobject-linkage) # it takes joined files for headers
        endif()
    elseif(ARG_KIT)
        spindra_use_headers(${name} kit_headers)
    endif()
endfunction()

# spindra_precompile(<name> HEADERS <header>... USES <library>...)
#
# Headers that take longer to read than most files that include them take to compile, read once for all.
function(spindra_precompile name)
    cmake_parse_arguments(ARG "" "" "HEADERS;USES" ${ARGN})
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/Empty.cpp CONTENT "")
    add_library(${name} OBJECT ${CMAKE_BINARY_DIR}/Empty.cpp)
    target_link_libraries(${name} PRIVATE ${ARG_USES})
    target_precompile_headers(${name} PRIVATE ${ARG_HEADERS})

    # ccache would otherwise preprocess them, for which the compiler takes what was precompiled before an edit.
    if(CCACHE)
        set_property(TARGET ${name} PROPERTY CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_DEPEND=1 ${CCACHE})
    endif()
endfunction()

function(spindra_use_headers target headers)
    target_precompile_headers(${target} REUSE_FROM ${headers})
    target_compile_options(${target} PRIVATE -fPIC) # as the headers were read; programs would get -fPIE
endfunction()

# spindra_objects(<name> FILES <file>... [USES <library>...])
#
# Files that are called from folders below their own. They go into every program that links <name> as object files.
function(spindra_objects name)
    cmake_parse_arguments(ARG "" "" "FILES;USES" ${ARGN})
    list(TRANSFORM ARG_FILES PREPEND ${PROJECT_SOURCE_DIR}/source/)

    add_library(${name}_objects OBJECT ${ARG_FILES})
    target_link_libraries(${name}_objects PUBLIC ${ARG_USES})
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE $<TARGET_OBJECTS:${name}_objects> ${name}_objects)
endfunction()
