#pragma once

#include "Engine/DeveloperSettings.h"
#include "UObject/SoftObjectPtr.h"
#include "KRPoolSettings.generated.h"

class UKRPoolableProxyComponentBase;
class UStaticMesh;

/** What the components of a pool are. */
UENUM()
enum class EPoolType : uint8
{
	EPT_Undefined, // A pool of this type has no components.
	EPT_StaticMesh,
	EPT_InstanceMesh, // A single component draws all visuals, as instances of its mesh.
	EPT_Light,
	EPT_Component, // Not supported.
};

/** A pool of components that draw the decorative visuals of one kind for the buildings nearest to the player. */
USTRUCT()
struct TESSELLARIS_API FKRPoolType
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Pool" )
	EPoolType Type = EPoolType::EPT_Undefined;

	/** The pool draws the visuals whose templates are of exactly this class. */
	UPROPERTY( EditAnywhere, Category = "Pool" )
	TSoftClassPtr<UKRPoolableProxyComponentBase> mProxyComponent;

	/** The number of components, unless a console variable sets it. */
	UPROPERTY( EditAnywhere, Category = "Pool" )
	int32 Count = 0;

	/** Visuals beyond this distance from the view are not drawn. The relevancy scale multiplies it. */
	UPROPERTY( EditAnywhere, Category = "Pool" )
	float RelevanceDistance = 0.f;

	/** Whether the visuals depend on the ground below them: meshes reach down to it, and lights just reach it. */
	UPROPERTY( EditAnywhere, Category = "Pool" )
	bool bAdjustHeight = false;

	UPROPERTY( EditAnywhere, Category = "Pool" )
	TSoftObjectPtr<UStaticMesh> mVisual_Mesh;

	/** Whether a visual keeps its component until it is out of range, even if nearer ones have none. */
	UPROPERTY( EditAnywhere, Category = "Pool" )
	bool bVisual_Instanced = false;

	// The console variables through which the scalability settings tune the pool, and their last values. Without a variable, the value stays as configured.

	/** Names the variable for the number of components. */
	UPROPERTY( EditAnywhere, Category = "Scalability" )
	FString mCVarCountScalabilityString;

	UPROPERTY( EditAnywhere, Category = "Scalability" )
	int32 mCachedCountScalabilityValue = 0;

	/** Names the variable for the scale of RelevanceDistance. */
	UPROPERTY( EditAnywhere, Category = "Scalability" )
	FString mCVarRelevancyScalabilityString;

	UPROPERTY( EditAnywhere, Category = "Scalability" )
	float mCachedRelevancyScaleScalabilityValue = 1.f;

	/** Names the variable for the quality level, which selects among the values of FPoolLightSettings. */
	UPROPERTY( EditAnywhere, Category = "Scalability" )
	FString mCvarQualityScalabilityString;

	UPROPERTY( EditAnywhere, Category = "Scalability" )
	int32 mCachedQualityScalabilityValue = 0;
};

/** The pools of visuals that a client has. */
UCLASS( config = Game, defaultconfig )
class TESSELLARIS_API UKRPoolSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	UPROPERTY( config, EditAnywhere, Category = "Pool" )
	TArray<FKRPoolType> PoolEntry;
};
