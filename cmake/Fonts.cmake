# fonts: the faces of Roboto as constant data, so that the editor's text looks the same on every machine.

find_path(SPINDRA_ROBOTO_FOLDER Roboto-Regular.ttf REQUIRED
          PATHS /usr/share/fonts/truetype/roboto/unhinted/RobotoTTF
          DOC "Folder of the Roboto faces (Debian: fonts-roboto-unhinted)")

set(faces Black Bold BoldItalic Italic Light LightItalic Medium MediumItalic Regular Thin ThinItalic)
list(TRANSFORM faces REPLACE "(.+)" "${SPINDRA_ROBOTO_FOLDER}/Roboto-\\1.ttf")
juce_add_binary_data(fonts HEADER_NAME FontFiles.h NAMESPACE FontFiles SOURCES ${faces})

# Each configuration writes the list of faces anew, and all that links them would be made again.
execute_process(COMMAND touch -r "${SPINDRA_ROBOTO_FOLDER}/Roboto-Regular.ttf"
                        "${CMAKE_CURRENT_BINARY_DIR}/juce_binarydata_fonts/JuceLibraryCode/input_file_list")
