# Libraries that go into the plug-in whole, since each distribution has them under another name. cmake/Vst3.exports
# keeps them apart from the host's own. What a user's machine must bring has the same name everywhere.

foreach(library FLAC fftw3f fftw3f_threads jpeg ogg)
    find_library(ARCHIVE_${library} lib${library}.a REQUIRED)
endforeach()

add_library(fmt_once STATIC cmake/Archives.cpp)

add_library(fftw INTERFACE)
target_link_libraries(fftw INTERFACE ${ARCHIVE_fftw3f_threads} ${ARCHIVE_fftw3f})

# One variable of the C library's keeps Debian's libjpeg out of other libraries, so it gets a variable of ours. The copy
# keeps the date, or each configuration would link everything anew.
set(jpeg ${CMAKE_BINARY_DIR}/libjpeg.a)
execute_process(COMMAND ${CMAKE_OBJCOPY} --preserve-dates --redefine-sym stderr=libjpegErrors ${ARCHIVE_jpeg} ${jpeg}
                COMMAND_ERROR_IS_FATAL ANY)

add_library(juce_archives INTERFACE)
target_link_libraries(juce_archives INTERFACE ${ARCHIVE_FLAC} ${ARCHIVE_ogg} ${jpeg} fmt_once)
