#pragma once

#include "Engine/Scene.h"
#include "UObject/Object.h"
#include "KRSharedPostProcessSettings.generated.h"

/** Post-process settings that many volumes share. Only the default object of a class is read. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRSharedPostProcessSettings : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Post Process" )
	FPostProcessSettings mPostProcessSettings;

	/** The distance around a volume over which the settings fade in. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Post Process" )
	float mBlendRadius = 0.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Post Process" )
	float mBlendWeight = 1.f;

	/** Where volumes overlap, the one with the higher priority applies last. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Post Process" )
	float mPriority = 1.1f;
};
