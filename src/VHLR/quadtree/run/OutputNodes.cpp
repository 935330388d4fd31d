/*
 * Collects the nodes that the engine adds to an instance in its output group, and gives pieces of
 * lines the style of hidden lines. A piece is first made and styled, then handed to the group,
 * which takes it over.
 */
#include "VHLR/quadtree/run/OutputNodes.h"

#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/GPolyLine.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

static bool isOutputNode(GNode const* node) {
  if (node->isKindOf(GCurve::s_GetARunTimeClass()) || node->isKindOf(GPolyLine::s_GetARunTimeClass())) return true;
  return node->isKindOf(GRep::s_GetARunTimeClass()) &&
         (static_cast<GRep const*>(node)->m_repFlags & GRep::RF_EXTENSIBLE) != 0;
}

void addOutputNode(GInstanceVHLR& instance, GNode* node) {
  A_REQUIRE(node && isOutputNode(node));
  // Made with the first node, so a null group means that there is no output.
  if (!instance.m_outputGroup) instance.m_outputGroup.reset(new GGroup);
  instance.m_outputGroup->attachSubNode(node);
}

void attachNodeToGroup(GGroup* group, GNode* node) { group->attachSubNode(node); }

void emitLinePartNode(AuxDataVHLR const& view, LineVHLR& line, GInstanceVHLR& instance, double t0, double t1) {
  Owner<GNode> piece;
  GNode* node = line.getGNode();
  // A line made by the engine has a node of its own: that is styled as a whole, and t0 and t1 play
  // no part.
  if (!line.hasFlag(LineVHLR::ENGINE_MADE)) {
    piece = line.makePieceNode(t0, t1);
    node = piece.get();
  }
  if (!node) return;
  if (GDrawProvider const* const provider = view.getDrawProvider()) {
    GRepHolder const rep(instance.getInstanceRepresentation());
    ElementId const hiddenStyle = provider->getHiddenLineStyleId(view.getDBView(), rep);
    // With -1 for the hidden style, the piece keeps that of its line.
    node->setGStyleId(hiddenStyle != -1 ? hiddenStyle : line.getGNode()->getGStyleId());
  }
  if (piece) addOutputNode(instance, piece.release());
}
