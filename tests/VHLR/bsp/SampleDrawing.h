// Drawn things for the hidden-line engine, all in one parallel view unless told otherwise.
#pragma once

#include <vector>

#include "VHLR/bsp/DrawnAttributes.h"
#include "VHLR/bsp/FacesVhlr.h"
#include "pictor/draw/DrawTypes.h"

RefPtr<GViewportAttrVhlr> makeViewportAttr(GDrawProvider* provider = nullptr);

// An id of -1: without an element.
RefPtr<GElementAttrVhlr> makeElementAttr(GViewportAttrVhlr* viewport, int elementId = -1,
                                         uint32_t layer = SiftModelDefault, uint32_t flags = 0);
// In a viewport of its own.
RefPtr<GElementAttrVhlr> makeElementAttr();

RefPtr<GLineAttrVhlr> makeLineAttr(GElementAttrVhlr* element, GLineTypeVhlr type = VhlrLineEdge);
RefPtr<GPolymeshAttrVhlr> makePolymeshAttr(GElementAttrVhlr* element, uint32_t color = 0xFF);

// Counter-clockwise from the lower left corner, at one depth.
Owner<GQuadVhlr> makeRectangle(GPolymeshAttrVhlr* attr, UV const& low, UV const& high, double z);
// The plane goes through the first three corners, which run counter-clockwise.
Owner<GConvexVhlr> makeConvex(GPolymeshAttrVhlr* attr, std::vector<XYZ> const& corners);
Owner<GTriangleVhlr> makeTriangle(GPolymeshAttrVhlr* attr, std::vector<XYZ> const& corners,
                                  EdgeVisibility visibleEdges = ALL_EDGES_VISIBLE);
