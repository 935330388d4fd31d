#include "topology/geometry/HistDump.h"

#include "basalt/diagnostics/Reports.h"
#include "history/HistTableIters.h"
#include "pictor/curves/GCurve.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/GeometryDump.h"

static char const A_SOURCE[] = "Geometry";

static void printRegistration(ADumpContext& context, GNode const* registered, GNode const* node, char const* ifMissing,
                              char const* ifOther) {
  if (!registered) {
    context.printf("%s", ifMissing);
  } else if (registered != node) {
    context.printf("%s", ifOther);
  }
}

void dumpFaceHist(ADumpContext& context, Face const* face, GeomGenerator const* generator, bool checkRegistration) {
  if (!generator || !face) return A_WARN(8, "Abused by bad arguments");
  FaceHist hist;
  if (generator->getFaceHistForId(face->getTag(), &hist)) return context.printf("without history!!!");
  printHistType(context, HistTypeNames::FaceNames, hist.getKeys()[0], "<", "<");
  printHistKeys(context, hist);
  context.printf(">\n");
  if (!checkRegistration) return;
  printRegistration(context, generator->getFaceForHist(hist), face, " - NOT registered",
                    " - DIFFERENT face is registered");
}

void dumpEdgeHist(ADumpContext& context, Edge const* edge, GeomGenerator const* generator, bool checkRegistration) {
  if (!generator || !edge) return A_WARN(8, "Abused by bad arguments");
  EdgeHist hist;
  if (generator->getEdgeHistForId(edge->getTag(), &hist)) return context.printf("without history!!!");
  printHistType(context, HistTypeNames::EdgeNames, hist.getKeys()[0], "<", "<");
  printHistKeys(context, hist);
  context.printf(">");
  if (!checkRegistration) return;
  printRegistration(context, generator->getEdgeForHist(hist), edge, " - NOT registered ",
                    " - DIFFERENT face is registered");
}

static void dumpAllCurveHists(ADumpContext& context, GeomGenerator const& generator) {
  for (CurveHistTableIter it(generator); !it.isDone(); ++it) {
    context.printf("tag=%d : ", it.getId());
    printHistType(context, HistTypeNames::CurveNames, it.getHist().getKeys()[0], "", "<");
    printHistKeys(context, it.getHist());
    context.printf(it.getGNodePtr() ? "> registered\n" : ">\n");
  }
}

void dumpCurveHist(ADumpContext& context, GCurve const* curve, GeomGenerator const* generator, bool checkRegistration) {
  if (!generator) return A_WARN(8, "Abused by bad arguments");
  if (!curve) return dumpAllCurveHists(context, *generator);
  CurveHist hist;
  if (generator->getCurveHistForId(curve->getTag(), &hist)) return context.printf("without history!!!");
  printHistType(context, HistTypeNames::CurveNames, hist.getKeys()[0], "", "<");
  printHistKeys(context, hist);
  context.printf(">");
  if (!checkRegistration) return;
  printRegistration(context, generator->getGNodeForHist(hist), curve, "- NOT registered",
                    " DIFFERENT curve is registered\n");
}
