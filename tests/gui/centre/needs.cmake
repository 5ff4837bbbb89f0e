target_link_libraries(${QV_TARGET} PRIVATE standincentre)
