# All a newcomer needs: make test, make demo. Each installs what is missing, configures, builds and runs.
PRESET ?= dev
JOBS ?= $(shell n=$$(nproc); m=$$(awk '/MemAvailable/{print int($$2/1500000)}' /proc/meminfo); [ $$m -lt 1 ] && m=1; [ $$m -lt $$n ] && echo $$m || echo $$n)

SOURCES = $$(find include src tests bench examples tools -name "*.cpp" -o -name "*.h" -o -name "*.c")

.PHONY: test demo build packages format check clean

packages:
	@tools/install-packages

build: packages
	@cmake --preset $(PRESET) >/dev/null
	@ninja -C build/$(PRESET) -j$(JOBS)

test: build
	@ctest --test-dir build/$(PRESET) -j$(JOBS) --output-on-failure --timeout 600

demo: PRESET = release
demo: packages
	@cmake --preset $(PRESET) >/dev/null
	@ninja -C build/$(PRESET) -j$(JOBS) develop hdr retouch stack sample_photos
	@examples/demo/demo build/$(PRESET)/lib build/demo

format: packages
	@echo $(SOURCES) | xargs -P$(JOBS) -n40 clang-format -i

# The habits that a machine keeps: the order of the rooms and the format.
check: packages
	@tools/check-rooms
	@echo $(SOURCES) | xargs -P$(JOBS) -n40 clang-format --dry-run -Werror

clean:
	rm -rf build
