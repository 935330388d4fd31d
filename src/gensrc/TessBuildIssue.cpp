/*
 * Wraps the implementation of the tessellation issue types for public callers: an enum argument is
 * checked before it is used, and computed answers come back through PublicCall::translate.
 */
#include "builders/tessellated/TessellatedBuildIssue.h"
#include "gensrc/PublicCall.h"

void TessellatedBuildIssue::setType(TessellatedBuildIssueType::Enum newType) {
  PublicCall().checkEnum(Enum::getNameAsConstChar(newType), "newType", "TessellatedBuildIssueType");
  setType_(newType);
}

bool TessellatedBuildIssue::isValidIssue() const {
  return PublicCall().translate([&] { return isValidIssue_(); });
}
bool TessellatedBuildIssue::makesDataUnusable() const {
  return PublicCall().translate([&] { return makesDataUnusable_(); });
}
bool TessellatedBuildIssue::reportIssueToDataSource() const {
  return PublicCall().translate([&] { return reportIssueToDataSource_(); });
}
AString TessellatedBuildIssue::getIssueDescription() const {
  return PublicCall().translate([&] { return getIssueDescription_(); });
}
// The clone is a new heap object that the caller has to own.
TessellatedBuildIssue* TessellatedBuildIssue::__cloneForAPIOnly() const { return new TessellatedBuildIssue(*this); }

AString MeshFromGeometryOperationIssue::getIssueDescription(Enum issue) {
  PublicCall const call;
  // Enum names the nested enum in this scope, so the global helper needs the leading colons.
  call.checkEnum(::Enum::getNameAsConstChar(issue), "issue", "MeshFromGeometryOperationIssue");
  return call.translate([&] { return getIssueDescription_(issue); });
}
