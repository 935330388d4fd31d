#include "curves/loops/CurveLoop.h"

#include <algorithm>

#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"

static char const A_SOURCE[] = "CurveLoop";

A_CLASS(CurveLoop, ADDTable{8, 2, {A_FIELD(CurveLoop, m_open), A_FIELD(CurveLoop, m_curves)}})

CurveLoop::~CurveLoop() = default;

Owner<CurveLoop> CurveLoop::create_(Arr<GCurve const*> const& curves) {
  Owner<CurveLoop> loop(new CurveLoop);
  for (GCurve const* curve : curves) loop->appendCopy(curve);
  loop->updateOpenStatus(TessEpsCntrl());
  if (!loop->isValid(nullptr, ValidateAlways))
    throw ArgumentException(getImplementationId(A_SOURCE), "curves", "These curves are not contiguous.");
  return loop;
}

Owner<CurveLoop> CurveLoop::createViaCopy_(CurveLoop const& other) { return other.copy(true); }

Owner<CurveLoop> CurveLoop::createViaTransform_(CurveLoop const& other, Trf const& transform) {
  Owner<CurveLoop> loop = createViaCopy(other);
  if (loop) loop->transform(transform);
  return loop;
}

Owner<CurveLoop> CurveLoop::copy(bool keepTags) const {
  Owner<CurveLoop> result(new CurveLoop(m_open));
  result->m_curves.reserve(numCurves());
  for (Owner<GCurve> const& curve : m_curves) {
    Owner<GCurve> curveCopy = curve ? curve->copy() : nullptr;
    if (!curveCopy) return A_FAIL(nullptr, 8, "Cannot copy a curve in a CurveLoop.");
    if (keepTags) curveCopy->setTag(curve->getTag());
    result->m_curves.append(std::move(curveCopy));
  }
  return result;
}

Owner<CurveLoop> CurveLoop::transformLoop(Trf const& trf) const {
  Owner<CurveLoop> result = copy(true);
  if (!result) return A_FAIL(nullptr, 8, "Cannot copy CurveLoop.");
  if (result->transformImpl(trf)) return nullptr;
  return result;
}

void CurveLoop::getCurveArray(Arr<GCurve const*>* out) const {
  if (!out) {
    A_WARN(8, "Expect a valid pointer to Arr<const GCurve*>.");
    return;
  }
  out->clear();
  out->reserve(numCurves());
  for (Owner<GCurve> const& curve : m_curves) out->append(curve.get());
}

GCurve const* CurveLoop::getCurveWithTag(int tag) const {
  for (Owner<GCurve> const& curve : m_curves)
    if (curve && curve->getTag() == tag) return curve.get();
  return nullptr;
}

Arr<GCurve const*> CurveLoop::getCurvesWithTag(int tag) const {
  Arr<GCurve const*> result;
  for (Owner<GCurve> const& curve : m_curves)
    if (curve && curve->getTag() == tag) result.append(curve.get());
  return result;
}

Arr<int> CurveLoop::getTags() const {
  Arr<int> tags;
  tags.reserve(numCurves());
  for (Owner<GCurve> const& curve : m_curves) {
    if (!curve)
      A_WARN(8, "NULL curve in CurveLoop. Result returned by CurveLoop::getTags() contain NO_TAG for that position");
    tags.append(curve ? curve->getTag() : -1);
  }
  return tags;
}

void CurveLoop::append(GCurve* curve) {
  if (!curve) {
    A_WARN(8, "Invalid input for CurveLoop::append (null curve).");
    return;
  }
  curve->setGStyleId(ElementId());
  m_curves.append(Owner<GCurve>(curve));
}

GCurve* CurveLoop::appendCopy_(GCurve const* curve) {
  Owner<GCurve> curveCopy = curve->copy();
  if (!curveCopy) throw InternalException(getImplementationId(A_SOURCE), "Failed to copy the input curve.");
  append(curveCopy.release());
  return last();
}

void CurveLoop::appendCopyWithValidation_(GCurve const* curve) {
  bool const wasOpen = m_open;
  GCurve const* const curveCopy = appendCopy(curve);
  if (!curveCopy) throw InternalException(getImplementationId(A_SOURCE), "Failed to append the copy to the loop.");
  updateOpenStatus(TessEpsCntrl());
  if (isValid(nullptr, ValidateAlways)) return;
  removeCurveFromLoop(curveCopy);
  m_open = wasOpen;
  throw ArgumentException(getImplementationId(A_SOURCE), "pCurve", "This curve will make the loop not contiguous.");
}

int CurveLoop::find(GCurve const* curve) const {
  auto const found =
      std::find_if(m_curves.begin(), m_curves.end(), [&](Owner<GCurve> const& own) { return own.get() == curve; });
  return found == m_curves.end() ? -1 : static_cast<int>(found - m_curves.begin());
}

void CurveLoop::insertAfter(GCurve* curve, GCurve const* existing) {
  Owner<GCurve> owned(curve);
  int const at = find(existing);
  if (!curve || at < 0) {
    A_WARN(8, "Invalid curve count in CurveLoop::insertAfter.");
    return;
  }
  curve->setGStyleId(ElementId());
  m_curves.insert(at + 1, std::move(owned));
}

void CurveLoop::insertBefore(GCurve* curve, GCurve const* existing) {
  Owner<GCurve> owned(curve);
  int const at = find(existing);
  if (!curve || at < 0) {
    A_WARN(8, "Invalid curve count in CurveLoop::insertBefore.");
    return;
  }
  curve->setGStyleId(ElementId());
  m_curves.insert(at, std::move(owned));
}

Owner<GCurve> CurveLoop::removeCurveFromLoop(GCurve const* curve) {
  int const at = find(curve);
  if (at < 0) return A_FAIL(nullptr, 8, "Invalid curve count in CurveLoop::removeCurveFromLoop.");
  return removeCurveAt(this, at);
}

Owner<GCurve> CurveLoop::removeCurveFromLoop(CurveLoopCIter const& it) {
  return removeCurveAt(it.getCurveLoop(), it.getIndex());
}
Owner<GCurve> CurveLoop::removeCurveFromLoop(CurveLoopIter const& it) { return removeCurveAt(it.m_loop, it.m_index); }

Owner<GCurve> CurveLoop::removeCurveAt(CurveLoop const* loop, int index) {
  if (loop != this || index < 0 || index >= numCurves())
    return A_FAIL(nullptr, 8, "Abused by bad parameters - iterator is either for another loop, or is alreday done");
  Owner<GCurve> curve = std::move(m_curves[index]);
  m_curves.remove(index);
  return curve;
}

void CurveLoop::relinquishCurves(OwnerArr<GCurve>& out) {
  out.resize(numCurves());
  for (int i = 0; i < numCurves(); ++i) out.set(i, m_curves[i].release());
  m_curves.clear();
  m_open = true;
}

Err CurveLoop::setCurveArray(Arr<GCurve const*> const& curves) {
  // The curves may be this loop's own: the old ones go last.
  CurveLoop copies(true);
  for (GCurve const* curve : curves) {
    Owner<GCurve> curveCopy = curve ? curve->copy() : nullptr;
    if (!curveCopy) {
      m_curves.clear();
      m_open = true;
      return ERR_FAILURE;
    }
    copies.appendOwned(std::move(curveCopy));
  }
  m_curves.swap(copies.m_curves);
  m_open = true;
  updateOpenStatus(TessEpsCntrl());
  return isValid(nullptr, ValidateAlways) ? ERR_SUCCESS : ERR_FAILURE;
}

Err CurveLoop::setCurveArray(OwnerArr<GCurve> const& curves) {
  Arr<GCurve const*> pointers;
  for (int i = 0; i < curves.size(); ++i) pointers.append(curves[i]);
  return setCurveArray(pointers);
}

void CurveLoop::flip_() {
  std::reverse(m_curves.begin(), m_curves.end());
  for (Owner<GCurve> const& curve : m_curves)
    if (curve) curve->flip();
}

void CurveLoop::move(double const* offset) {
  for (Owner<GCurve> const& curve : m_curves)
    if (curve) (void)curve->move(offset);
}

void CurveLoop::transform_(Trf const& transform) {
  if (transformImpl(transform))
    throw InternalException(
        getImplementationId(A_SOURCE),
        "The transformation was unable to succeed.  This might be an indication that it caused some "
        "curve unit vectors to become zero-length.");
}

Err CurveLoop::transformImpl(Trf const& trf) {
  for (Owner<GCurve> const& curve : m_curves) {
    if (curve && !curve->transform(trf)) continue;
    A_WARN(8, "Cannot transform curve in loop.");
    return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}
