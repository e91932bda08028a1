# The addresses that the plug-in speaks to, and the flags that hold for every file.

set(SPINDRA_ANALYTICS_URL "") # address that takes usage statistics; empty: none are sent
set(SPINDRA_ANALYTICS_KEY "") # project key at that address
set(SPINDRA_UPDATE_URL "") # address of the update feed; empty: no update check
set(SPINDRA_GUIDES_URL "") # address of the folder that holds the user guide; empty: the menu says there is none
set(SPINDRA_CONTENT_SKU "") # the only content this build accepts; empty: any
set(SPINDRA_JOIN_FILES OFF CACHE BOOL "Compile the framework's users six at a time, as ./run and ./test do")
set(SPINDRA_SANITIZER "" CACHE STRING "address (with undefined behaviour), thread, or empty")

if(NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE Release CACHE STRING "" FORCE)
endif()

set(CMAKE_CXX_STANDARD 17)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -DNDEBUG")
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

# All of it may end up in a host's process, beside other plug-ins with other copies of JUCE.
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)

# No fused multiply-add: a patch renders the same samples on every processor.
add_compile_options(-Wall -Wextra -Wno-unused-parameter -ffp-contract=off)
add_compile_definitions(PICOJSON_USE_INT64)
include_directories(${PROJECT_SOURCE_DIR}/source ${PROJECT_SOURCE_DIR})

if(SPINDRA_SANITIZER)
    set(sanitizers ${SPINDRA_SANITIZER})
    if(SPINDRA_SANITIZER STREQUAL "address")
        set(sanitizers address,undefined,float-cast-overflow)
        set(CMAKE_CXX_FLAGS_RELEASE -D_GLIBCXX_ASSERTIONS) # and assertions on
    endif()
    # Inlined, the sample loops of the types with many variants would take minutes to instrument.
    add_compile_options(-O1 -fno-inline -g1 -fno-omit-frame-pointer -fsanitize=${sanitizers} -fno-sanitize-recover=all)
    add_link_options(-fsanitize=${sanitizers})
endif()

find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_C_COMPILER_LAUNCHER ${CCACHE})
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
endif()

find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()
