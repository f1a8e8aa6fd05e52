# All a newcomer needs: make test, make demo. Each installs what is missing, configures, builds and runs.
PRESET ?= dev
JOBS ?= $(shell n=$$(nproc); m=$$(awk '/MemAvailable/{print int($$2/1500000)}' /proc/meminfo); [ $$m -lt 1 ] && m=1; [ $$m -lt $$n ] && echo $$m || echo $$n)

# The thread sanitizer and the fuzz programs cannot start where the kernel scatters addresses very widely.
FIXED_ADDRESSES = $(shell setarch -R true 2>/dev/null && echo setarch -R)

# The address sanitizer guesses where loaded libraries have their thread-local data, and its search for leaks crashes where
# such a block starts 16 bytes into a page. Without that guess it takes what the loader allocated for them as it is.
export ASAN_OPTIONS = intercept_tls_get_addr=0

SOURCES = $$(find include src tests bench examples tools -name "*.cpp" -o -name "*.h" -o -name "*.c")

.PHONY: test threads fuzz demo build packages format check clean

packages:
	@tools/install-packages

build: packages
	@cmake --preset $(PRESET) >/dev/null
	@ninja -C build/$(PRESET) -j$(JOBS)

test: build
	@ctest --test-dir build/$(PRESET) -j$(JOBS) --output-on-failure --timeout 1500

# The tests in which several threads meet, under the thread sanitizer.
threads: PRESET = thread
threads: packages
	@cmake --preset $(PRESET) >/dev/null
	@ninja -C build/$(PRESET) -j$(JOBS) thread_tests
	@$(FIXED_ADDRESSES) ctest --test-dir build/$(PRESET) -j$(JOBS) --output-on-failure --timeout 1500 -R '^threads_' --no-tests=error

# Each fuzz program over its samples; make fuzz FUZZ_SECONDS=600 searches for that long.
fuzz: PRESET = fuzz
fuzz: packages
	@cmake --preset $(PRESET) >/dev/null
	@ninja -C build/$(PRESET) -j$(JOBS) fuzz_programs
	@$(FIXED_ADDRESSES) tests/fuzz/run build/$(PRESET) $(FUZZ_SECONDS)

demo: PRESET = release
demo: packages
	@cmake --preset $(PRESET) >/dev/null
	@ninja -C build/$(PRESET) -j$(JOBS) develop editor hdr retouch stack sample_photos before_and_after
	@examples/demo/demo build/$(PRESET)/lib build/demo

format: packages
	@echo $(SOURCES) | xargs -P$(JOBS) -n40 clang-format -i

# The habits that a machine keeps: the order of the rooms and the format.
check: packages
	@tools/check-rooms
	@echo $(SOURCES) | xargs -P$(JOBS) -n40 clang-format --dry-run -Werror

clean:
	rm -rf build
