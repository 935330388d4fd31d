// Text hides nothing and is never hidden: the host draws it.
#include "VHLR/printing/GContextVhlr.h"

GRenderResults GContextVhlr::drawTextNode(GTextRenderNode const& node) {
  // An export without restore data leaves the text out and still reports success, so callers can't
  // tell from the result that nothing was drawn.
  if (getExport() && !getRestoreData()) return GRenderOk;
  drawObjRenderNodeBegin(node);
  GRenderResults const result = m_host->drawTextNode(node);
  drawObjRenderNodeEnd(node);
  return result;
}

GRenderResults GContextVhlr::drawRichTextNode(GRichTextRenderNode const& node) {
  if (getExport() && !getRestoreData()) return GRenderOk;
  drawObjRenderNodeBegin(node);
  // The result is kept so that the end call still follows the host's drawing.
  GRenderResults const result = m_host->drawRichTextNode(node);
  drawObjRenderNodeEnd(node);
  return result;
}
