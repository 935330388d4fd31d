// The numbers by which a caller of BRepBuilder names what it has added.
#pragma once

class BRepBuilderGeometryId {
 public:
  BRepBuilderGeometryId() { constructor_(); }  // the invalid id
  explicit BRepBuilderGeometryId(int id) : m_id(id) {}
  BRepBuilderGeometryId(BRepBuilderGeometryId const&) = default;
  BRepBuilderGeometryId& operator=(BRepBuilderGeometryId const&) = default;

  static BRepBuilderGeometryId invalidGeometryId();
  int dbgGetAsInteger() const { return m_id; }
  BRepBuilderGeometryId* __cloneForAPIOnly() const { return new BRepBuilderGeometryId(*this); }

  bool operator==(BRepBuilderGeometryId const& other) const { return equals_(other); }
  bool operator!=(BRepBuilderGeometryId const& other) const { return notEqual_(other); }
  bool operator<(BRepBuilderGeometryId const& other) const { return lessThan_(other); }

 private:
  void constructor_() { m_id = -1; }
  static BRepBuilderGeometryId invalidGeometryId_() { return BRepBuilderGeometryId(-1); }
  bool equals_(BRepBuilderGeometryId const& other) const { return m_id == other.m_id; }
  bool notEqual_(BRepBuilderGeometryId const& other) const { return m_id != other.m_id; }
  bool lessThan_(BRepBuilderGeometryId const& other) const { return m_id < other.m_id; }

  int m_id;
};
