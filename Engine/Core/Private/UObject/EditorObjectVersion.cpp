/*
 * Registers this version's latest number under its key, which must be defined before the
 * registration.
 */
#include "UObject/EditorObjectVersion.h"

#include "Serialization/CustomVersion.h"

const FGuid FEditorObjectVersion::GUID(0xE4B068ED, 0xF49442E9, 0xA231DA0B, 0x2E46BB41);

static FCustomVersionRegistration RegisterEditorObjectVersion(FEditorObjectVersion::GUID, FEditorObjectVersion::LatestVersion, TEXT("Dev-Editor"));
