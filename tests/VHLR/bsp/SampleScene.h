// Faces of one view on square white paper, from (0, 0) on.
#pragma once

#include "VHLR/bsp/GBspTreeVhlr.h"
#include "VHLR/bsp/SampleDrawing.h"
#include "VHLR/bsp/SampleOutput.h"

struct SampleScene {
  RecordingOutput m_output;
  GBspTreeVhlr m_tree;
  RefPtr<GViewportAttrVhlr> const m_viewport = makeViewportAttr();
  OwnerArr<GBspTreeObjVhlrBase> m_faces;
  Owner<GQuadVhlr> m_background;

  explicit SampleScene(bool paintObjects = true, double pageSize = 100)
      : m_tree(&m_output, Outline(XYZ(), XYZ(pageSize, pageSize, 0)), paintObjects) {}

  // For the next face, which is an element of its own.
  RefPtr<GPolymeshAttrVhlr> makeAttr(uint32_t color = 0xFF, uint32_t flags = 0, uint32_t elementFlags = 0);
  GBspTreeObjVhlrBase* add(Owner<GBspTreeObjVhlrBase> face);
  // 10 wide, from (low, low) on.
  GBspTreeObjVhlrBase* addSquare(double low, double z, uint32_t color = 0xFF);
  // Once, when all faces are in.
  void paint();
};
