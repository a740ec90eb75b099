#pragma once

#include "Creature/KRCreature.h"
#include "Resources/KRItemDescriptor.h"
#include "KRCreatureDescriptor.generated.h"

/** Describes a creature to players, as other descriptors describe items. */
UCLASS( Abstract )
class TESSELLARIS_API UKRCreatureDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()

protected:
	UTexture2D* Internal_GetSmallIcon() const override;
	UTexture2D* Internal_GetBigIcon() const override;

	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	TSubclassOf<AKRCreature> mCreatureClass;

	/** The icons of an arachnid for players who have switched on arachnophobia mode. */
	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	TObjectPtr<UTexture2D> mSmallIconArachnophobiaMode;

	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	TObjectPtr<UTexture2D> mBigIconArachnophobiaMode;

private:
	bool NeedsArachnophobiaIcon() const;
};
