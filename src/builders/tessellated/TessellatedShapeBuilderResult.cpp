/*
 * Stores the outcome of a build with the nodes it made, hands those nodes out by moving them, and
 * prints a summary. Availability is a flag kept beside the array: set works it out, and handing
 * the nodes over clears it.
 */
#include "builders/tessellated/TessellatedShapeBuilderResult.h"

#include "basalt/Debug.h"

AString TessellatedShapeBuilderOutcome::getName_(Enum value) {
  char const* const name = ::Enum::getNameAsConstChar(value);
  return name ? name : "Nothing";
}

void TessellatedShapeBuilderResult::set(TessellatedShapeBuilderOutcome::Enum outcome, bool hasInvalidData,
                                        OwnerArr<GNode>& objects) {
  m_outcome = outcome;
  m_hasInvalidData = hasInvalidData;
  // The swap gives the caller whatever this result held before, so nodes of an earlier build
  // aren't deleted here.
  m_objects.swap(objects);
  // Must follow the swap, since it looks at the member: three nodes with the outcome Nothing still
  // count as unavailable.
  m_areObjectsAvailable = !m_objects.empty() && outcome != TessellatedShapeBuilderOutcome::Nothing;
}

OwnerArr<GNode> TessellatedShapeBuilderResult::getGeometricalObjects_() {
  m_areObjectsAvailable = false;
  return std::exchange(m_objects, OwnerArr<GNode>());
}

void TessellatedShapeBuilderResult::dump(ADumpContext& context) const {
  context.printf("TessellatedShapeBuilderResult - %d geom objects for %d sets\n", m_objects.size(), m_issues.size());
  context.printf("   outcome='%s', invalidData=%d, areObjectsAvailable=%d\n",
                 TessellatedShapeBuilderOutcome::getName_(m_outcome).c_str(), m_hasInvalidData, m_areObjectsAvailable);
  for (int i = 0; i < m_issues.size(); ++i) {
    context.printf("   set %d - %d issues\n", i, m_issues[i].size());
    for (int k = 0; k < m_issues[i].size(); ++k)
      context.printf("      %d) '%s'\n", k, m_issues[i][k].getIssueDescription_().c_str());
  }
}
