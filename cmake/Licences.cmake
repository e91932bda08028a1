# licences: the notices of what the plug-in holds of others, which travel with it. Debian's packages carry them, and
# point to the whole text of the two longest.

set(folder ${SPINDRA_BUNDLE}/Contents/Resources/Licences)
set(notices)

foreach(package fonts-roboto-unhinted juce-modules-source libfftw3-dev libflac-dev libfmt-dev libjpeg62-turbo-dev
                libogg-dev nlohmann-json3-dev picojson-dev Apache-2.0 GPL-3)
    set(source /usr/share/doc/${package}/copyright)
    if(package MATCHES "^(Apache|GPL)")
        set(source /usr/share/common-licenses/${package})
    endif()
    if(NOT EXISTS ${source})
        message(FATAL_ERROR "${source} is missing, and the plug-in must not be passed on without it. "
                            "Some small images of Debian leave such files out: allow them in /etc/dpkg/dpkg.cfg.d, "
                            "then run \"apt-get install --reinstall\" for the package.")
    endif()

    add_custom_command(OUTPUT ${folder}/${package}.txt
        COMMAND ${CMAKE_COMMAND} -E make_directory ${folder}
        COMMAND ${CMAKE_COMMAND} -E copy ${source} ${folder}/${package}.txt
        DEPENDS ${source} COMMENT "Copying ${source}" VERBATIM)
    list(APPEND notices ${folder}/${package}.txt)
endforeach()

add_custom_target(licences DEPENDS ${notices})
