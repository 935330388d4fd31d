// The facets of meshes as faces of the hidden-line engine.
#pragma once

#include "VHLR/bsp/FacesVhlr.h"
#include "VHLR/shared/FacingViewer.h"
#include "pictor/nodes/brep/FacetedTopology.h"

// How a triangle is turned. Next to edge-on it hides nothing worth the while: twice its area on the page is 1 at most.
FacingViewer classifyNormalOnPage(double const normal[3]);

struct FacetOnPage {
  int m_indices[3];
  XYZ m_normal;  // by the order of the corners, as long as twice the area

  FacetOnPage(FacetedTopology const& mesh, int i, Arr<double[3]> const& points, bool reversed);
  FacingViewer getFacing() const { return classifyNormalOnPage(m_normal); }
  bool isWanted(bool twoSided) const { return getFacing() == FACES_VIEWER || (twoSided && getFacing() == FACES_AWAY); }
};

// Whether the mesh consists of closed bodies that all look outwards. Those hide the same without the facets that are
// turned away.
bool closesOffBodies(FacetedTopology const& mesh);
// Whether facets that look to the viewer are left out as too small, and cover more than one such facet does. What they would
// hide only those on the far side hide, as the bottom of a finely measured ground.
bool hasFineFront(FacetedTopology const& mesh, Arr<double[3]> const& points, bool reversed);

// Every face is turned to the viewer. Triangles and flat quadrangles hold their corners themselves, the faces of any
// other mesh share those of the attribute. uvs may be null.
void makeFacesOfMesh(GPolymeshAttrVhlr* attr, FacetedTopology const& mesh, Arr<double[3]> const& points,
                     Arr<double[2]> const* uvs, bool twoSided, bool reversed, OwnerArr<GBspTreeObjVhlrBase>& faces);
