// Bodies in representations, and what a run leaves visible of them.
#pragma once

#include "pictor/nodes/GGroup.h"
#include "pictor/nodes/GInstance.h"
#include "pictor/nodes/GPolyMesh.h"
#include "topology/SampleSolids.h"

Owner<GRep> makeRep(Owner<GNode> node);

// A box of twelve triangles, whose diagonals are not drawn.
Owner<GPolyMesh> makeMeshBox(XYZ const& low = {0, 0, 0}, XYZ const& high = {1, 1, 1});

struct EdgeCounts {
  int all = 0, visible = 0;
  double visibleLength = 0;
};
// Of the first node, a body or a mesh. Mesh edges that are not drawn don't count.
EdgeCounts countEdges(GRep const& rep);

// The areas of the faces that still have a filling, from the smallest.
void expectFilledAreas(GRep const& rep, std::vector<double> const& expected, double tol = 1e-6);
double getFilledArea(GRep const& rep);

// What the host shows for an instance before a run.
class SampleSymbolInfo : public InstInfoBase {
 public:
  SampleSymbolInfo(GRep* rep, ElementId id, Trf const& trf) : m_rep(rep), m_id(id) { m_trf = trf; }
  RefPtr<InstInfoBase> makeNew() const override { return {}; }
  GNode* getSymbolGRep(DBView const*) const override { return m_rep; }
  ElementId getSymbolId() const override { return m_id; }

 private:
  GRep* m_rep;
  ElementId m_id;
};

// A representation whose results instances may share. It must outlive them.
Owner<GRep> makeSymbol(Owner<GNode> node);
Owner<GNode> makeInstance(Owner<GRep> const& symbol, int id, Trf const& trf = {});
Trf makeShift(XYZ const& shift);
