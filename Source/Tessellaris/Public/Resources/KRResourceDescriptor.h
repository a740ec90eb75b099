#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRResourceDescriptor.generated.h"

class UMaterial;
class UMaterialInstance;
class UParticleSystem;
class UStaticMesh;
class UTexture2D;

/** Describes a raw resource that occurs in the world. The accessors for assets return null without a class. */
UCLASS( Abstract )
class TESSELLARIS_API UKRResourceDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static UStaticMesh* GetDepositMesh( TSubclassOf<UKRResourceDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static UMaterialInstance* GetDepositMaterial( TSubclassOf<UKRResourceDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static UMaterial* GetDecalMaterial( TSubclassOf<UKRResourceDescriptor> inClass );
	/** Returns -1 without a class. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static float GetDecalSize( TSubclassOf<UKRResourceDescriptor> inClass );
	/** Returns red without a class. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static FLinearColor GetPingColor( TSubclassOf<UKRResourceDescriptor> inClass );
	/** Returns -1 without a class. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static float GetCollectSpeedMultiplier( TSubclassOf<UKRResourceDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static UTexture2D* GetCompasTexture( TSubclassOf<UKRResourceDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static UParticleSystem* GetManualMiningParticle( TSubclassOf<UKRResourceDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static UParticleSystem* GetFactoryMiningParticle( TSubclassOf<UKRResourceDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static UParticleSystem* GetDestroyedParticle( TSubclassOf<UKRResourceDescriptor> inClass );
	/** Returns "Metal" without a class. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static FName GetManualMiningAudioName( TSubclassOf<UKRResourceDescriptor> inClass );
	/** Returns true for a solid resource. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static bool CanBeHandMined( TSubclassOf<UKRResourceDescriptor> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	TObjectPtr<UStaticMesh> mDepositMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	TObjectPtr<UMaterialInstance> mDepositMaterial;

	/** Paints the ground of a node. Without it, a node has no decal. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	TObjectPtr<UMaterial> mDecalMaterial;

	/** Half the width of a node's decal and collision box. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	float mDecalSize = 200.f;

	/** The colour in which a scanner marks the resource. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	FLinearColor mPingColor = FLinearColor::Transparent;

	/** The factor on the time that extracting the resource takes. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	float mCollectSpeedMultiplier = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	TObjectPtr<UTexture2D> mCompassTexture;

	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	TObjectPtr<UParticleSystem> mManualMiningParticle;

	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	TObjectPtr<UParticleSystem> mFactoryMiningParticle;

	/** The effect of a deposit that is mined out. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	TObjectPtr<UParticleSystem> mDestroyedParticle;

	/** Selects the sound of a strike by hand. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	FName mManualMiningAudioName = TEXT( "Metal" );
};
