// The function that a Hermite surface approximates, with the tolerances of the approximation.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class TessEpsCntrl;
struct SplineSrfNode;

// A subclass supplies the function and, before the approximation, both initial parameter sets: ascending, at least two
// values each. They span the domain and make the first grid.
class HermiteSrfApproximatorHelper {
 public:
  explicit HermiteSrfApproximatorHelper(TessEpsCntrl const* tols);  // null: the default tolerances
  HermiteSrfApproximatorHelper(HermiteSrfApproximatorHelper const& other) = default;
  virtual ~HermiteSrfApproximatorHelper();

  // Point, first derivatives {Pu, Pv} and mixed derivative anywhere in the domain. Outputs that are null stay alone. The
  // approximation hands ERR_SINGULAR on to its caller and makes ERR_FAILURE of any other failure.
  virtual Err evaluateFcn(double const* uv, double* P, double (*D1)[3], double* twist) const = 0;
  // Whether an approximation with this point and these derivatives is out of tolerance at uv. scale, null for 1: the extent
  // of the cell in u and v, over which an error of direction counts.
  virtual Err checkFcn(double const* uv, double const* P, double const (*D1)[3], bool tight, double const* scale,
                       bool* fails, double* distSq) const;
  // Whether the function closes smoothly in a direction, 0 u or 1 v.
  virtual Err periodicityCheckFcn(int dir, bool* periodic) const;
  // When the first answers true, each cell is offered to the second, and one that it declines counts as good. Corners: (low
  // u, low v), (high u, low v), (low u, high v), (high u, high v).
  virtual bool shouldPreCheckCell() const;
  virtual bool shouldCheckCell(SplineSrfNode const* node00, SplineSrfNode const* node10, SplineSrfNode const* node01,
                               SplineSrfNode const* node11, double extentU, double extentV) const;

  double getVertexTol() const { return m_vertexTol; }
  // Whether the last approximation failed for want of nodes, and for no other reason.
  bool ranOutOfNodes() const { return m_ranOutOfNodes; }

 protected:
  double m_vertexTol;
  double m_vertexTolSq;
  double m_tightDistTolSq;  // at the boundary and for periodicity; the loose ones hold inside
  double m_looseDistTolSq;
  double m_tightAngleTolSq;
  double m_looseAngleTolSq;
  mutable Err m_evalErr = ERR_SUCCESS;  // of the last evaluation that failed
  Arr<double> m_InitUParamSet;
  Arr<double> m_InitVParamSet;
  // Where a grid can't be refined both ways at once, both ways take turns. Else the one that costs fewer nodes comes first,
  // again and again, even if only the other one helps.
  bool m_refinesInTurns = false;

 private:
  friend class HermiteSurf;

  Err getEvalErr() const { return m_evalErr; }
  void setEvalErr(Err err) const { m_evalErr = err; }
  // Keeps the function's own error; answers ERR_SINGULAR or ERR_FAILURE.
  Err evaluateOrKeepErr(double const* uv, double* P, double (*D1)[3], double* twist = nullptr) const;
  Err determineTolerances();
  bool checkPntsDerivs(double const* P, double const (*D1)[3], double const* fcnP, double const (*fcnD1)[3], bool tight,
                       double const* scale, double* distSq) const;

  bool m_ranOutOfNodes = false;
};
