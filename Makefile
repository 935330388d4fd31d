# make example | test | bench | check | unbuilt. FOLDER=surfaces limits test, check and bench to one folder.
JOBS ?= $(shell nproc)
BUILD ?= build/release
CHECK ?= build/sanitize
OPTIONS ?=
TARGET = $(if $(FOLDER),test_$(FOLDER),all)
SELECT = $(if $(FOLDER),-R '^$(FOLDER)/')

.PHONY: example test bench check unbuilt packages
packages:
	@scripts/packages

$(BUILD)/build.ninja: | packages
	cmake -S . -B $(BUILD) -G Ninja $(OPTIONS)

$(CHECK)/build.ninja: | packages
	cmake -S . -B $(CHECK) -G Ninja -DMORFBASE_SANITIZE=ON $(OPTIONS)

example: $(BUILD)/build.ninja
	ninja -C $(BUILD) -j $(JOBS) example_tour
	$(BUILD)/examples/example_tour

test: $(BUILD)/build.ninja
	ninja -C $(BUILD) -j $(JOBS) $(TARGET)
	ctest --test-dir $(BUILD) -j $(JOBS) --output-on-failure $(SELECT)

check: $(CHECK)/build.ninja
	ninja -C $(CHECK) -j $(JOBS) $(TARGET)
	ctest --test-dir $(CHECK) -j $(JOBS) --output-on-failure $(SELECT)

bench: $(BUILD)/build.ninja
	ninja -C $(BUILD) -j $(JOBS) $(if $(FOLDER),bench_$(FOLDER),benches)
	@for b in $(BUILD)/bench/bench_$(or $(FOLDER),*); do $$b; done

unbuilt: $(BUILD)/build.ninja
	@ninja -C $(BUILD) -j $(JOBS) basalt_missing pictor_missing Morfbase_missing > /dev/null
	@scripts/unbuilt $$(find $(BUILD) -name '*_unbuilt.txt')
