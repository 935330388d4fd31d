// Everything that was made from one representation.
#pragma once

#include "VHLR/quadtree/GQuadTree.h"
#include "VHLR/quadtree/faces/FaceVHLR.h"
#include "VHLR/quadtree/lines/LineVHLR.h"
#include "VHLR/quadtree/objects/GInstanceVHLR.h"

class HolderVHLR {
 public:
  GRep* m_rep;  // null: an empty holder, which all stages pass over
  // Made on first use. They outlive the lines, which strike themselves out.
  Owner<GQuadTree> m_lineTree, m_faceTree;  // the first: segments of the lines that occlude
  OwnerArr<FaceVHLR> m_faces;
  OwnerArr<GNode> m_sections;  // nodes of those lines that close outlines at the near plane
  OwnerArr<LineVHLR> m_lines;
  OwnerArr<GInstanceVHLR> m_instances;  // its own, and those nested in it
  Outline m_box;                        // in view coordinates
  SiftLayer m_layer;
  AuxDataVHLR* m_view;  // of the model to which the representation belongs

  HolderVHLR(GRep* rep, SiftLayer layer, AuxDataVHLR* view) : m_rep(rep), m_layer(layer), m_view(view) {}

  void releaseTrees();
  void releaseStageData();         // also the trees of its faces
  void absorb(HolderVHLR& other);  // takes over its contents

  // Trees are not kept up to date: whoever adds a line that occludes enters it, see appendLineSegments.
  void ensureFaceTree();
  void ensureLineTree(bool perspective);
};

void appendLineSegments(HolderVHLR& holder, LineVHLR& line, bool perspective);

// Refreshes the boxes of all objects and that of the holder. The unions for the lines and the faces may be null.
void computeHolderBox(HolderVHLR& holder, Outline* lineBox = nullptr, Outline* faceBox = nullptr);
void computeFacesBox(HolderVHLR const& holder, Outline& box);  // as the view shows them

// Empty holders first, then by depth, the nearest first.
void sortHoldersByDepth(Arr<HolderVHLR*>& holders);
