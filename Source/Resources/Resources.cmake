# What the build makes out of the text files and the drawings under resources/: tables in C++,
# the headers with the names of commands, and the files built into the program. Every build also checks that the tables
# hold the ids that the sources name.

find_package(Python3 3.9 REQUIRED COMPONENTS Interpreter)
set(resources_folder ${PROJECT_SOURCE_DIR}/resources)
set(generated_folder ${CMAKE_BINARY_DIR}/generated)
set(tables_script ${PROJECT_SOURCE_DIR}/tools/make_tables.py)
set(pictures_script ${PROJECT_SOURCE_DIR}/tools/make_pictures.py)
file(GLOB table_files CONFIGURE_DEPENDS ${resources_folder}/*.tsv ${resources_folder}/*.txt)
file(GLOB_RECURSE picture_files CONFIGURE_DEPENDS ${resources_folder}/drawings/*.py ${resources_folder}/pictures/*)

add_custom_command(
    OUTPUT ${generated_folder}/Resources/ResourceData.cpp ${generated_folder}/Resources/Commands.h
           ${generated_folder}/Resources/SymbolCommands.h
    COMMAND ${Python3_EXECUTABLE} ${tables_script} make ${resources_folder} ${generated_folder}
    DEPENDS ${tables_script} ${table_files}
    COMMENT "Making the resource tables"
    VERBATIM)
add_custom_command(
    OUTPUT ${generated_folder}/Resources/PictureData.cpp ${generated_folder}/pictures/pictures.qrc
           ${generated_folder}/pictures/pictures.tsv
    COMMAND ${Python3_EXECUTABLE} -B ${pictures_script} make ${resources_folder} ${generated_folder}
    DEPENDS ${pictures_script} ${picture_files} ${resources_folder}/commands.tsv ${resources_folder}/fonts/Brevicor12.ttf
    COMMENT "Drawing the pictures"
    VERBATIM)
target_sources(vx_resources PRIVATE ${generated_folder}/Resources/ResourceData.cpp
                                    ${generated_folder}/Resources/PictureData.cpp
                                    ${generated_folder}/Resources/Commands.h
                                    ${generated_folder}/Resources/SymbolCommands.h)
target_include_directories(vx_resources PUBLIC ${generated_folder})

# Fonts and pictures are large: their bytes go straight into an object file, not through the compiler.
qt5_add_big_resources(font_objects ${resources_folder}/fonts.qrc)
qt5_add_big_resources(picture_objects ${generated_folder}/pictures/pictures.qrc OPTIONS -compress 9 -threshold 1)
target_sources(vx_resources PRIVATE ${font_objects} ${picture_objects})

set(drums_script ${PROJECT_SOURCE_DIR}/tools/make_drum_patterns.py)
set(drums_folder ${generated_folder}/drums)
add_custom_command(
    OUTPUT ${drums_folder}/DrumPatternData.cpp
    COMMAND ${Python3_EXECUTABLE} ${drums_script} ${resources_folder}/drums/patterns.txt ${drums_folder}
    COMMAND Qt5::rcc --name drum_patterns --output ${drums_folder}/DrumPatternData.cpp ${drums_folder}/drum_patterns.qrc
    DEPENDS ${drums_script} ${resources_folder}/drums/patterns.txt
    COMMENT "Making the drum patterns"
    VERBATIM)
set_source_files_properties(${drums_folder}/DrumPatternData.cpp PROPERTIES SKIP_AUTOGEN ON SKIP_UNITY_BUILD_INCLUSION ON)
target_sources(vx_resources PRIVATE ${drums_folder}/DrumPatternData.cpp)

file(COPY ${resources_folder}/licences DESTINATION ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})
file(COPY ${resources_folder}/samples/ DESTINATION ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Samples)

# The program looks for its translations, and for Qt's own, in a folder beside it.
find_package(Qt5LinguistTools 5.15 REQUIRED)
get_target_property(qmake Qt5::qmake IMPORTED_LOCATION)
execute_process(COMMAND ${qmake} -query QT_INSTALL_TRANSLATIONS OUTPUT_VARIABLE qt_translations
                OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
set(translations_folder ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/translations)
file(MAKE_DIRECTORY ${translations_folder})
configure_file(${qt_translations}/qtbase_de.qm ${translations_folder}/qt_de.qm COPYONLY)
configure_file(/usr/share/doc/qttranslations5-l10n/copyright
               "${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/licences/Translations of Qt.txt" COPYONLY)
file(GLOB translation_files CONFIGURE_DEPENDS ${resources_folder}/translations/*.ts)
set_source_files_properties(${translation_files} PROPERTIES OUTPUT_LOCATION ${translations_folder})
qt5_add_translation(translations ${translation_files} OPTIONS -silent)
add_custom_target(translations ALL DEPENDS ${translations})
add_dependencies(vx_resources translations)

file(GLOB_RECURSE checked_sources CONFIGURE_DEPENDS
     ${PROJECT_SOURCE_DIR}/Source/*.h ${PROJECT_SOURCE_DIR}/Source/*.cpp ${PROJECT_SOURCE_DIR}/Source/*.ui)
add_custom_command(
    OUTPUT ${generated_folder}/ids-checked
    COMMAND ${Python3_EXECUTABLE} ${tables_script} check ${resources_folder} ${PROJECT_SOURCE_DIR}/Source
            ${generated_folder}/pictures/pictures.tsv
    COMMAND ${CMAKE_COMMAND} -E touch ${generated_folder}/ids-checked
    DEPENDS ${tables_script} ${table_files} ${checked_sources} ${generated_folder}/pictures/pictures.tsv
    COMMENT "Checking the ids that the sources name"
    VERBATIM)
add_custom_target(check_ids ALL DEPENDS ${generated_folder}/ids-checked)
