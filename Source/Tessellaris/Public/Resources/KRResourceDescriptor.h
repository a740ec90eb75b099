#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRResourceDescriptor.generated.h"

/** Describes a raw resource that occurs in the world. */
UCLASS( Abstract )
class TESSELLARIS_API UKRResourceDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static UTexture2D* GetCompasTexture( TSubclassOf<UKRResourceDescriptor> inClass );
	/** Returns the factor on the time that extracting the resource takes, or -1 without a class. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static float GetCollectSpeedMultiplier( TSubclassOf<UKRResourceDescriptor> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	float mCollectSpeedMultiplier = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	TObjectPtr<UTexture2D> mCompassTexture;
};
