#pragma once

#include "CoreMinimal.h"
#include "UObject/Interface.h"
#include "KRPoolDataReaderInterface.generated.h"

class UMaterialInterface;

/** A switch with a value for each quality level. Higher levels have the last value, and without any value it is off. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPoolBoolScalability
{
	GENERATED_BODY()

	bool GetValue( int32 qualityLevel ) const { return !Values.IsEmpty() && Values[ FMath::Clamp( qualityLevel, 0, Values.Num() - 1 ) ]; }

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	TArray<bool> Values;
};

/** A number with a value for each quality level. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPoolFloatScalability
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	TArray<float> Values;
};

USTRUCT( BlueprintType )
struct TESSELLARIS_API FPoolMeshSettings
{
	GENERATED_BODY()

	/** How far the mesh reaches at most to meet the ground. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	float mMaxTraceDistance = 5000.f;
};

USTRUCT( BlueprintType )
struct TESSELLARIS_API FPoolLightSettings
{
	GENERATED_BODY()

	/** The distance up to which the light is drawn. The relevancy scale of the pool multiplies it. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	float mDefaultDrawRange = 50000.f;

	/** The share of the draw range over which the light fades. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	float mFadePercentage = 0.95f;

	/** How far away the ground may be that the light shines on. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	float mMaxTraceDistance = 5000.f;

	// The range of the intensity. GetLightIntensity selects a value in it.

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	float mMinIntensity = 10.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	float mMaxIntensity = 20.f;

	// In degrees, from the axis of the cone.

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	float mInnerConeAngle = 45.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	float mOuterConeAngle = 45.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	float mLightFalloff = 1.5f;

	/** Not read. mCastDFShadows decides. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	FPoolBoolScalability bUseDistanceFieldShadows;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	FPoolBoolScalability mCastShadows;

	/** Whether the shadows come from distance fields. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Pool" )
	FPoolBoolScalability mCastDFShadows;
};

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRPoolDataReaderInterface : public UInterface
{
	GENERATED_BODY()
};

/**
 * Implemented by buildings whose pooled visuals look different from building to building. The game thread asks when a visual gets a component, and again
 * after APoolRoot::SetFlag. Without this interface, lights stay dark and meshes have no colour.
 */
class TESSELLARIS_API IKRPoolDataReaderInterface
{
	GENERATED_BODY()

public:
	/** Returns whether GetCustomTransform places the visuals, and not their templates. */
	UFUNCTION( BlueprintNativeEvent, Category = "Pool" )
	bool DoesNeedCustomTransform();
	virtual bool DoesNeedCustomTransform_Implementation() { return false; }

	/** Returns the world transform of the visuals. They reach or shine along its forward axis. */
	UFUNCTION( BlueprintNativeEvent, Category = "Pool" )
	FTransform GetCustomTransform();
	virtual FTransform GetCustomTransform_Implementation() { return FTransform::Identity; }

	UFUNCTION( BlueprintNativeEvent, Category = "Pool" )
	FLinearColor GetMeshColor();
	virtual FLinearColor GetMeshColor_Implementation() { return FLinearColor::White; }

	UFUNCTION( BlueprintNativeEvent, Category = "Pool" )
	FPoolMeshSettings GetMeshSettings();
	virtual FPoolMeshSettings GetMeshSettings_Implementation() { return FPoolMeshSettings(); }

	UFUNCTION( BlueprintNativeEvent, Category = "Pool" )
	FLinearColor GetLightColor();
	virtual FLinearColor GetLightColor_Implementation() { return FLinearColor::White; }

	/** Returns how bright the light is, from 0 to 1. */
	UFUNCTION( BlueprintNativeEvent, Category = "Pool" )
	float GetLightIntensity();
	virtual float GetLightIntensity_Implementation() { return 1.f; }

	/** Returns the material that shapes the light; null for none. */
	UFUNCTION( BlueprintNativeEvent, Category = "Pool" )
	UMaterialInterface* GetLightMaterialFunction();
	virtual UMaterialInterface* GetLightMaterialFunction_Implementation() { return nullptr; }

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, BlueprintPure, Category = "Pool" )
	FPoolLightSettings GetLightSettings();
	virtual FPoolLightSettings GetLightSettings_Implementation() { return FPoolLightSettings(); }
};
