#pragma once

#include "Containers/ArrayView.h"
#include "CoreMinimal.h"

/** What the in-world assistant answers when a player asks it for a pun. */
TESSELLARIS_API TArrayView<const TCHAR* const> GetAssistantPuns();

/** Any of them, each as likely as the others. */
TESSELLARIS_API const TCHAR* PickAssistantPun();
