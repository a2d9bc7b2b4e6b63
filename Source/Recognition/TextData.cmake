# What the text engines need besides their code: the tesseract library, with its language data beside the program.
target_link_libraries(vx_recognition PRIVATE tesseract lept gomp)
find_path(TESSERACT_DATA eng.traineddata PATHS /usr/share/tesseract-ocr/5/tessdata /usr/share/tessdata REQUIRED)
file(COPY ${TESSERACT_DATA}/eng.traineddata ${TESSERACT_DATA}/deu.traineddata
     DESTINATION ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/resources/tesseract)
configure_file(/usr/share/doc/tesseract-ocr-eng/copyright
               "${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/licences/Language data of tesseract.txt" COPYONLY)

# The word lists are built in.
qt5_add_big_resources(dictionary_objects ${PROJECT_SOURCE_DIR}/resources/dictionaries.qrc)
target_sources(vx_recognition PRIVATE ${dictionary_objects})
