#The reference for projections and changes of datum.
target_link_libraries(${QV_TARGET} PRIVATE proj)
