/*
 * Registers a region's id and the segment ids of its boundary.
 */
#include "regions/grid/RectGridRegion.h"

A_CLASS(RectGridRegion, ADDTable{8, 1, {A_FIELD(RectGridRegion, m_id), A_FIELD(RectGridRegion, m_segmentIds)}})
