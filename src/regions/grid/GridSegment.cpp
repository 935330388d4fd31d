/*
 * Registers the class with its four fields: id, orientation, coordinate and the two region ids.
 */
#include "regions/grid/GridSegment.h"

A_CLASS(GridSegment, ADDTable{8,
                              1,
                              {A_FIELD(GridSegment, m_id), A_FIELD(GridSegment, m_orientation),
                               A_FIELD(GridSegment, m_coordinate), A_FIELD(GridSegment, m_regionId)}})
