/*
 * Passes the look of a source face or edge on to one in a result. Both paths share the copying of
 * style and flags; faces add their own fields and the filling.
 */
#include "pictor/nodes/GNodeAttributeCopier.h"

#include "pictor/nodes/GFilling.h"
#include "pictor/nodes/brep/GFace.h"

static void copyStyleAndFlags(GNode* target, GNode const& source) {
  target->setGStyleId(source.getGStyleId());
  uint32_t& flags = target->m_info.m_flags;
  // The target keeps its own active bit: an active target with source flags 0x24 ends up with
  // 0x80024.
  flags = (flags & GF_ACTIVE) | (source.m_info.m_flags & ~GF_ACTIVE);
}

Err GNodeAttributeCopier::setFaceAttributes(GFace* target, GFace const* source) const {
  if (!target || !source) return ERR_BAD_ARGUMENTS;
  // Otherwise the hatching would be cleared before it could be read back.
  if (target == source) return ERR_SUCCESS;
  copyStyleAndFlags(target, *source);
  target->m_cutType = source->m_cutType;
  target->m_renderStyleId = source->m_renderStyleId;
  target->m_edgesVisibleType = source->m_edgesVisibleType;
  target->clearHatching();
  if (source->getFilling()) target->getFillingForWrite()->assign(*source->getFilling());
  return ERR_SUCCESS;
}

Err GNodeAttributeCopier::setEdgeAttributes(GEdge* target, GEdge const* source) const {
  if (!target || !source) return ERR_BAD_ARGUMENTS;
  copyStyleAndFlags(target, *source);
  return ERR_SUCCESS;
}
