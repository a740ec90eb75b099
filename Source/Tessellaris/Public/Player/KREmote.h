#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KREmote.generated.h"

/** A gesture that a player can play. Each emote is a content class. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKREmote : public UObject
{
	GENERATED_BODY()

	// TODO(Player): the name, icon, animation and category.
};
