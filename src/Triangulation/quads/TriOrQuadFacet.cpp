#include "Triangulation/quads/TriOrQuadFacet.h"

#include "basalt/Objects.h"

A_VALUE_CLASS(TriOrQuadFacet, ADDTable{8,
                                       1,
                                       {A_FIELD(TriOrQuadFacet, m_facetNormal), A_FIELD(TriOrQuadFacet, m_validNum),
                                        A_FIELD(TriOrQuadFacet, m_vertices)}})
