#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "Resources/KRExtractableResourceInterface.h"
#include "UObject/ScriptInterface.h"

#include "KRResourceExtractorHologram.generated.h"

class AKRBuildableResourceExtractorBase;

/** The preview of a resource extractor. It snaps onto the nearest resource that suits it, or replaces an extractor of its type and another class. */
UCLASS()
class TESSELLARIS_API AKRResourceExtractorHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	AKRResourceExtractorHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	bool TryUpgrade( const FHitResult& hitResult ) override { return SetUpgradeTarget( hitResult.GetActor() ); }
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	AActor* GetUpgradedActor() const override;
	bool CanNudgeHologram() const override { return false; }
	/** Forgets a resource on which the sent location does not lie. */
	void PostConstructMessageDeserialization() override;

protected:
	bool TakeUpgradeTargetFromMessage( AActor* target ) override { return SetUpgradeTarget( target ) || !target; }
	void CheckValidPlacement() override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

	/** Looks for a resource at the aim and sets mSnappedExtractableResource. An override may move the location to where it has found one. */
	virtual void TrySnapToExtractableResource( const FHitResult& hitResult, FVector& location );

	/** Returns whether the resource suits the building and is free. */
	virtual bool CanOccupyResource( const TScriptInterface<IKRExtractableResourceInterface>& resource ) const;
	/** Returns whether the resource suits the building, free or not. */
	virtual bool IsAllowedOnResource( const TScriptInterface<IKRExtractableResourceInterface>& resource ) const;

	/** Returns whether the actor is a resource that CanOccupyResource accepts. */
	bool IsFreeResource( AActor* actor ) const;

	/** Returns the resource that the hologram stands on; null if there is none, or if it has been destroyed. */
	IKRExtractableResourceInterface* GetSnappedResource() const;

	/** Adds the reason why the building cannot be bound to the snapped resource, if there is one. */
	void CheckResourcesAvailable();

	/** The default object of the build class; null if that is no extractor. */
	UPROPERTY()
	TObjectPtr<AKRBuildableResourceExtractorBase> mDefaultExtractor;

	UPROPERTY( Replicated, CustomSerialization )
	TScriptInterface<IKRExtractableResourceInterface> mSnappedExtractableResource;

	UPROPERTY( Replicated )
	TObjectPtr<AKRBuildableResourceExtractorBase> mUpgradeTarget;

private:
	/** Returns the actor if it is an extractor of the same type and another class, else null. */
	AKRBuildableResourceExtractorBase* AsUpgradeCandidate( AActor* actor ) const;
	/** Takes the actor's place and resource if the hologram can replace it. Returns false, and has no target, if it cannot. */
	bool SetUpgradeTarget( AActor* actor );
};
