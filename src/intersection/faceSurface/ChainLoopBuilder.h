// Intersections with the extrusion of a chain of curves, put together from the pieces on its strips.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class GCurve;
class TessEpsCntrl;
struct PolycurveParam;

// The end of a loop that a piece goes on from; none while the loop is -1.
struct ChainLoopEnd {
  int m_loop = -1;
  int m_end = -1;  // 0: its start, 1: its end
};

// Strip i belongs to curve i of the chain; the strips come in order. Every loop is open, runs on from curve to curve, and
// has a pair that tells where on the chain it starts and ends.
class ChainLoopBuilder {
 public:
  // All must outlive the builder, which adds to loops and params.
  ChainLoopBuilder(Arr<GCurve const*> const& curves, TessEpsCntrl const& tols, OwnerArr<CurveLoop>& loops,
                   Arr<PolycurveParam[2]>& params)
      : m_pCurves(&curves), m_pTessEpsCntrl(&tols), m_pLoops(&loops), m_pParams(&params) {}

  // Takes the pieces found on a strip into the loops. After a failure those that came before it stay there.
  Err addStripPieces(int i, OwnerArr<GCurve>& pieces);

 private:
  Err addPiece(int i, Owner<GCurve> piece);
  void findPieceConnections(int i, GCurve const& piece, ChainLoopEnd (&connections)[2]) const;
  Err startNewLoop(int i, Owner<GCurve> piece);
  Err connectPiece(int i, ChainLoopEnd const (&connections)[2], Owner<GCurve> piece);
  void attachPiece(ChainLoopEnd const& to, int pieceEnd, Owner<GCurve> piece);
  void mergeLoops(ChainLoopEnd const& to, ChainLoopEnd const& from);
  bool repeatsLoop(GCurve const& piece, CurveLoop const& loop) const;
  Err projectOntoChain(int i, GCurve const& piece, int end, int severity, double* param) const;

  Arr<GCurve const*> const* m_pCurves;
  TessEpsCntrl const* m_pTessEpsCntrl;
  OwnerArr<CurveLoop>* m_pLoops;
  Arr<PolycurveParam[2]>* m_pParams;
};
