# What the text engines need besides their code: the tesseract library, with its language data beside the program.
target_link_libraries(vx_recognition PRIVATE tesseract lept gomp)
find_path(TESSERACT_DATA eng.traineddata PATHS /usr/share/tesseract-ocr/5/tessdata /usr/share/tessdata REQUIRED)
file(COPY ${TESSERACT_DATA}/eng.traineddata ${TESSERACT_DATA}/deu.traineddata
     DESTINATION ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/resources/tesseract)
configure_file(/usr/share/doc/tesseract-ocr-eng/copyright
               "${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/licences/Language data of tesseract.txt" COPYONLY)

# The word lists, in the order in which they are searched. They are built in with the trained tables.
set(word_lists)
foreach(name en ger music)
    set(list ${CMAKE_CURRENT_BINARY_DIR}/${name}.words)
    add_custom_command(OUTPUT ${list}
        COMMAND ${Python3_EXECUTABLE} ${PROJECT_SOURCE_DIR}/tools/dictionaries/sort-words
                ${PROJECT_SOURCE_DIR}/resources/dictionaries/${name}.dic ${list}
        DEPENDS ${PROJECT_SOURCE_DIR}/resources/dictionaries/${name}.dic
                ${PROJECT_SOURCE_DIR}/tools/dictionaries/sort-words
        COMMENT "Sorting the words of ${name}.dic" VERBATIM)
    list(APPEND word_lists ${list})
endforeach()
