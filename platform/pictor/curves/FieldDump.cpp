/*
 * Prints a node by walking its runtime class chain and handing each table field's address to the
 * field's own function, which calls back into the writer for numbers, text, nested objects,
 * pointers and collections. Nested objects repeat the same walk, so a whole tree comes out on one
 * line.
 */
#include "pictor/curves/FieldDump.h"

#include "basalt/Debug.h"
#include "basalt/Objects.h"
#include "pictor/nodes/GNode.h"

namespace {

class FieldWriter : public FieldIo {
 public:
  explicit FieldWriter(ADumpContext& context) : m_context(context) {}

  // Base classes come first.
  void write(void* object, ARuntimeClass const* cls, ARuntimeClass const* above) {
    // Stops below `above`, whose fields stay out, or past the root class when `above` is null.
    if (!cls || cls == above) return;
    write(object, cls->getBase(), above);
    for (ADDEntry const& field : cls->getTable().m_fields) {
      m_context.printf(" %s", field.m_name);
      field.m_io(*this, static_cast<char*>(object) + field.m_offset);
    }
  }

  void numbers(ADataType type, void* values, size_t count) override {
    for (size_t i = 0; i < count; ++i) {
      switch (type) {
        case ADT_BOOL:
          m_context.printf(" %d", static_cast<bool*>(values)[i]);
          break;
        case ADT_INT8:
          m_context.printf(" %d", static_cast<int8_t*>(values)[i]);
          break;
        case ADT_INT64:
          m_context.printf(" %lld", static_cast<long long*>(values)[i]);
          break;
        case ADT_DOUBLE:
          // 17 digits let a double be read back exactly.
          m_context.printf(" %.17g", static_cast<double*>(values)[i]);
          break;
        // Types without a case are read as 32-bit integers.
        default:
          m_context.printf(" %d", static_cast<int32_t*>(values)[i]);
      }
    }
  }
  void text(AString& value) override { m_context.printf(" \"%s\"", value.c_str()); }
  void object(void* value, ARuntimeClass const* cls) override {
    m_context.printf(" {");
    // Null as the end of the walk brings in the base class fields too.
    write(value, cls, nullptr);
    m_context.printf(" }");
  }
  void* owned(void* target, ARuntimeClass const* cls) override {
    if (target) {
      object(target, cls);
    } else {
      m_context.printf(" null");
    }
    return target;
  }
  void* plain(void* target, ARuntimeClass const*) override {
    // Prints the address alone, since following a pointer that isn't owned could run in circles.
    m_context.printf(" %p", target);
    return target;
  }
  size_t collection(size_t size, size_t) override {
    m_context.printf(" [%zu]", size);
    return size;
  }

 private:
  ADumpContext& m_context;
};

}

void dumpFields(GNode const& node, ARuntimeClass const* above, ADumpContext& context) {
  context.printf("%s tag %d", node.getRuntimeClass()->getName(), node.getTag());
  // Writing leaves the fields as they are; only the interface of the tables isn't constant.
  FieldWriter(context).write(const_cast<GNode*>(&node), node.getRuntimeClass(), above);
  context.printf("\n");
}
