# What the build makes out of the text files under resources/: tables in C++, and Resources/Commands.h.
# Every build also checks that the tables hold the ids that the sources name.

find_package(Python3 3.9 REQUIRED COMPONENTS Interpreter)
set(tables_script ${CMAKE_CURRENT_LIST_DIR}/make_tables.py)
set(tables_folder ${PROJECT_SOURCE_DIR}/resources)
set(generated_folder ${CMAKE_BINARY_DIR}/generated)
file(GLOB table_files CONFIGURE_DEPENDS ${tables_folder}/*.tsv ${tables_folder}/*.txt)

add_custom_command(
    OUTPUT ${generated_folder}/Resources/ResourceData.cpp ${generated_folder}/Resources/Commands.h
    COMMAND ${Python3_EXECUTABLE} ${tables_script} make ${tables_folder} ${generated_folder}
    DEPENDS ${tables_script} ${table_files}
    COMMENT "Making the resource tables"
    VERBATIM)
target_sources(vx_resources PRIVATE ${generated_folder}/Resources/ResourceData.cpp
                                    ${generated_folder}/Resources/Commands.h)
target_include_directories(vx_resources PUBLIC ${generated_folder})

file(GLOB_RECURSE checked_sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/Source/*.h ${PROJECT_SOURCE_DIR}/Source/*.cpp)
add_custom_command(
    OUTPUT ${generated_folder}/ids-checked
    COMMAND ${Python3_EXECUTABLE} ${tables_script} check ${tables_folder} ${PROJECT_SOURCE_DIR}/Source
    COMMAND ${CMAKE_COMMAND} -E touch ${generated_folder}/ids-checked
    DEPENDS ${tables_script} ${table_files} ${checked_sources}
    COMMENT "Checking the ids that the sources name"
    VERBATIM)
add_custom_target(check_ids ALL DEPENDS ${generated_folder}/ids-checked)

# Fonts are large: their bytes go straight into an object file, not through the compiler.
qt5_add_big_resources(font_objects ${tables_folder}/fonts.qrc)
target_sources(vx_resources PRIVATE ${font_objects})
file(COPY ${tables_folder}/licences DESTINATION ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})
