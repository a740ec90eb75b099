#pragma once

#include "Equipment/KRBuildGunModeDescriptor.h"
#include "KRDismantleModeDescriptor.generated.h"

/** Describes one way in which the build gun selects what it dismantles. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRDismantleModeDescriptor : public UKRBuildGunModeDescriptor
{
	GENERATED_BODY()

public:
	/** Returns how many actors a player may select at once. */
	UFUNCTION( BlueprintCallable, Category = "Dismantle" )
	int32 GetMultiDismantleLimit() const { return mMultiDismantleLimit; }

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Dismantle" )
	int32 mMultiDismantleLimit = 0;
};
