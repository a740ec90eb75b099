#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Resources/KRExtractableResourceInterface.h"
#include "Resources/KRResourceDescriptor.h"
#include "UObject/ScriptInterface.h"
#include "KRBuildableResourceExtractorBase.generated.h"

class AKRResourceNode;
class AKRResourceNodeBase;
class UKRConstructDisqualifier;
class UParticleSystem;

/** A factory that stands on an extractable resource and occupies it until it is destroyed. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableResourceExtractorBase : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	AKRBuildableResourceExtractorBase();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Destroyed() override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	// IKRFactoryClipboardInterface
	bool CanUseFactoryClipboard_Implementation() override { return true; }
	UKRFactoryClipboardSettings* CopySettings_Implementation() override;
	bool PasteSettings_Implementation( UKRFactoryClipboardSettings* settings ) override;

	/** Binds the extractor to a resource, which must be free. Call it before the extractor begins play. */
	void SetExtractableResource( TScriptInterface<IKRExtractableResourceInterface> resource );
	void SetResourceNode( AKRResourceNode* node );
	/** Frees the resource, and returns whether there was one that can be occupied. */
	bool DisconnectExtractableResource();
	/** Returns the bound resource, or null. */
	IKRExtractableResourceInterface* GetExtractableResource() const;

	/** Returns whether the kind of node, the resource and its form all suit this class of extractor. */
	bool IsAllowedOnResource( const TScriptInterface<IKRExtractableResourceInterface>& resource ) const;
	/** Returns whether the resource is allowed and free. */
	bool CanOccupyResource( const TScriptInterface<IKRExtractableResourceInterface>& resource ) const
	{
		return IsAllowedOnResource( resource ) && !resource->IsOccupied();
	}
	FName GetExtractorTypeName() const { return mExtractorTypeName; }
	TSubclassOf<UKRConstructDisqualifier> GetMustPlaceOnResourceDisqualifier() const { return mMustPlaceOnResourceDisqualifier; }

	/** Returns the effect that shows the bound resource being mined; null without a resource. */
	UFUNCTION( BlueprintPure, Category = "Extraction" )
	UParticleSystem* GetMiningParticle() const;

protected:
	/** Returns the bound resource, or else a free one within 200 units that suits the extractor, or null. */
	virtual AActor* TryFindMissingResource();
	/** Occupies the resource. Called on the server when the extractor is bound, and again when it begins play. */
	virtual void OnExtractableResourceSet();
	/** Called on the server after the resource has been freed and the binding cleared. */
	virtual void OnExtractableResourceReleased() {}
	UFUNCTION()
	virtual void OnRep_ExtractableResource() {}

	/** If set, only nodes of this class are accepted. */
	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	TSubclassOf<AKRResourceNodeBase> mRestrictToNodeType;

	/** An empty list accepts nothing. */
	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	TArray<EResourceForm> mAllowedResourceForms;

	/** Whether only mAllowedResources are accepted. */
	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	bool mOnlyAllowCertainResources = false;

	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	TArray<TSubclassOf<UKRResourceDescriptor>> mAllowedResources;

	/** What the hologram tells the player while it is not on a suitable resource. */
	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	TSubclassOf<UKRConstructDisqualifier> mMustPlaceOnResourceDisqualifier;

	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	FName mExtractorTypeName;

	/** Whether BeginPlay searches for a resource when none is bound. */
	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	bool mTryFindMissingResource = false;

	/** The binding of old saves. PostLoadGame moves it to mExtractableResource. */
	UPROPERTY( SaveGame )
	TObjectPtr<AKRResourceNode> mExtractResourceNode;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_ExtractableResource )
	TObjectPtr<AActor> mExtractableResource;
};
