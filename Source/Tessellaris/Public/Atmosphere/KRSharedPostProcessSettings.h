#pragma once

#include "Engine/Scene.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRSharedPostProcessSettings.generated.h"

struct FPostProcessVolumeProperties;

/** Post-process settings that many volumes share. Only the default object of a class is read. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRSharedPostProcessSettings : public UObject
{
	GENERATED_BODY()

public:
	/** Returns what a post-process volume with these settings applies. Without a class, the properties are disabled. */
	static FPostProcessVolumeProperties MakeVolumeProperties( TSubclassOf<UKRSharedPostProcessSettings> settings );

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
