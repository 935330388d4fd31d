#include "VHLR/clipping/GNodeClipper.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "GNodeClipper";

NodeClipStatus GNodeClipper::clipPolyLine(Arr<double[3]> const& pnts, double const planePnt[3],
                                          double const planeNormal[3], Arr<double[3]>* polygon,
                                          Arr<Arr<double[3]>>* pieces) {
  if (pnts.empty()) return NodeClipInside;
  NodeClipStatus result = NodeClipInside;
  Arr<double[3]> piece;
  double before, distance;
  bool wasOutside = findDeviation(planePnt, planeNormal, pnts[0], &before) < 0;
  for (int i = 1; i < pnts.size(); ++i, before = distance) {
    bool const isOutside = findDeviation(planePnt, planeNormal, pnts[i], &distance) < 0;
    if (!wasOutside) piece.append(pnts[i - 1]);
    if (isOutside != wasOutside) {
      result = NodeClipClipped;
      double const share = std::abs(before / (before - distance));
      piece.append(XYZ(pnts[i - 1]) + (XYZ(pnts[i]) - XYZ(pnts[i - 1])) * share);
      if (pieces && isOutside) pieces->extend().swap(piece);
    }
    wasOutside = isOutside;
  }
  if (piece.empty() && (!pieces || pieces->empty())) return NodeClipOutside;
  if (!wasOutside) piece.append(pnts.back());
  if (pieces && !piece.empty()) {
    pieces->append(std::move(piece));
  } else if (polygon) {
    *polygon = std::move(piece);
  }
  return result;
}

NodeClipStatus GNodeClipper::clipPolyLine(Arr<double[3]> const& pnts, Arr<double[3]>* polygon,
                                          Arr<Arr<double[3]>>* pieces, double const* params, Arr<double[2]>* outParams,
                                          Arr<double[2]>* outFractions) {
  if (polygon) {
    Arr<double[3]> kept = pnts;
    NodeClipStatus const result = clipByActivePlanes([&](auto const& pnt, auto const& normal) {
      Arr<double[3]> next;
      NodeClipStatus const status = clipPolyLine(kept, pnt, normal, &next, nullptr);
      if (status == NodeClipClipped) kept.swap(next);
      return status;
    });
    if (result != NodeClipOutside) polygon->swap(kept);
    return result;
  }

  Arr<Arr<double[3]>> kept;
  if (!pnts.empty()) kept.append(pnts);
  NodeClipStatus const result = clipByActivePlanes([&](auto const& pnt, auto const& normal) {
    Arr<Arr<double[3]>> next;
    NodeClipStatus status = NodeClipInside;
    for (int i = kept.size() - 1; i >= 0; --i) {
      Arr<Arr<double[3]>> parts;
      if (clipPolyLine(kept[i], pnt, normal, nullptr, &parts) != NodeClipInside) status = NodeClipClipped;
      for (auto& part : parts) next.append(std::move(part));
    }
    kept.swap(next);
    return status == NodeClipClipped && kept.empty() ? NodeClipOutside : status;
  });
  if (result == NodeClipClipped && params && outParams)
    computeClippedPolyLineParams(pnts, kept, params, *outParams, outFractions);
  if (pieces) pieces->swap(kept);
  return result;
}

// Parameters

void GNodeClipper::findProjData(Arr<double[3]> const& pnts, Arr<double>& lengths) {
  lengths.clear();
  lengths.append(0);
  for (int i = 1; i < pnts.size(); ++i) lengths.append(lengths.back() + vecDist(pnts[i - 1], pnts[i]));
}

double GNodeClipper::projPoint(double const pnt[3], double const p0[3], double const p1[3], double const params[2]) {
  double const length = vecDist(p0, p1);
  return length > 0 ? params[0] + (params[1] - params[0]) * vecDist(pnt, p0) / length : params[0];
}

double GNodeClipper::projPoint(Arr<double[3]> const& pnts, double const pnt[3], double const range[2], int& segment,
                               double* fraction, ProjPointType type) {
  double const step = (range[1] - range[0]) / (pnts.size() - 1);
  for (int i = segment; i + 1 < pnts.size(); ++i) {
    Outline box;
    box.addPoint(pnts[i]);
    box.addPoint(pnts[i + 1]);
    if (!box.contains(pnt, DOUBLE_EPS)) continue;
    double const length = vecDist(pnts[i], pnts[i + 1]), distance = vecDist(pnt, pnts[i]);
    if (std::abs(length - (distance + vecDist(pnt, pnts[i + 1]))) >= DOUBLE_EPS) continue;

    segment = i;
    double const start = range[0] + i * step;
    if (length <= DOUBLE_EPS) return start;
    double const share = distance / length;
    if (type == ProjPointSegmentStart || type == ProjPointSegmentEnd) {
      if (fraction) *fraction = share;
      return type == ProjPointSegmentStart ? start : start + step;
    }
    if (type != ProjPointExact) A_WARN(8, "Unsupported project point type.");
    return start + share * step;
  }
  return A_FAIL(range[0], 8, "Unable to project point to polyline.");
}

void GNodeClipper::computeClippedPolyLineParams(Arr<double[3]> const& pnts, Arr<double[3]> const& piece,
                                                double const params[2], ProjPointType startType, ProjPointType endType,
                                                double outParams[2], double outFractions[2]) {
  int segment = 0;
  outParams[0] = projPoint(pnts, piece.front(), params, segment, &outFractions[0], startType);
  outParams[1] = projPoint(pnts, piece.back(), params, segment, &outFractions[1], endType);
}

void GNodeClipper::computeClippedPolyLineParams(Arr<double[3]> const& pnts, Arr<Arr<double[3]>> const& pieces,
                                                double const params[2], Arr<double[2]>& outParams,
                                                Arr<double[2]>* outFractions) {
  outParams.clear();
  if (outFractions) outFractions->clear();
  for (auto const& piece : pieces) {
    double range[2], fractions[2] = {0, 1};
    computeClippedPolyLineParams(pnts, piece, params, outFractions ? ProjPointSegmentStart : ProjPointExact,
                                 outFractions ? ProjPointSegmentEnd : ProjPointExact, range, fractions);
    outParams.append(range);
    if (outFractions) outFractions->append(fractions);
  }
}
