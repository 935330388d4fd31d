// Closed loops that stand for open profiles at the ends of a blend between closed ones.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "curves/loops/CurveLoop.h"

class GeomGenerator;

// A loop that runs along an open one and back. The table of the generator leads to its curves as long as it lives.
class DegenLoopAndGeomGen {
 public:
  explicit DegenLoopAndGeomGen(GeomGenerator* generator) : m_pGeomGenerator(generator) {}
  ~DegenLoopAndGeomGen();
  DegenLoopAndGeomGen(DegenLoopAndGeomGen const&) = delete;
  DegenLoopAndGeomGen& operator=(DegenLoopAndGeomGen const&) = delete;

  Err createDegenClosedLoop(CurveLoop const* openLoop);
  CurveLoop const* getLoop() const { return m_pLoop.get(); }

 private:
  void forgetCurves();

  GeomGenerator* m_pGeomGenerator;
  Owner<CurveLoop> m_pLoop;
};
