#pragma once

#include "CoreTypes.h"

#include <filesystem>

/**
 * Returns how many cores the control groups of this process allow it on average, such as those of a container or of a service with a quota. The
 * system stops all threads of a process that uses more. Without a quota, the number is very large.
 *
 * @param Root the folder where the file system of the machine begins.
 */
CORE_API double FindProcessorQuota(const std::filesystem::path& Root = "/");
