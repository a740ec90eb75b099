#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Resources/KRExtractableResourceInterface.h"
#include "Resources/KRResourceDescriptor.h"
#include "UObject/ScriptInterface.h"
#include "KRBuildableResourceExtractorBase.generated.h"

class AKRResourceNode;
class AKRResourceNodeBase;

// TODO(Buildables): the clipboard, the mining particle, and the hologram class with its disqualifier.

/** A factory that stands on an extractable resource and occupies it until it is destroyed. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableResourceExtractorBase : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	AKRBuildableResourceExtractorBase() { mCanChangePotential = true; }

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Destroyed() override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	/** Binds the extractor to a resource, which must be free. Call it before the extractor begins play. */
	void SetExtractableResource( TScriptInterface<IKRExtractableResourceInterface> resource );
	void SetResourceNode( AKRResourceNode* node );
	/** Frees the resource, and returns whether there was one that can be occupied. */
	bool DisconnectExtractableResource();
	/** Returns the bound resource, or null. */
	IKRExtractableResourceInterface* GetExtractableResource() const;

	bool IsAllowedOnResource( const TScriptInterface<IKRExtractableResourceInterface>& resource ) const;
	bool CanOccupyResource( const TScriptInterface<IKRExtractableResourceInterface>& resource ) const
	{
		return IsAllowedOnResource( resource ) && !resource->IsOccupied();
	}
	FName GetExtractorTypeName() const { return mExtractorTypeName; }

protected:
	/** Searches the surroundings for a free resource that suits the extractor. */
	virtual AActor* TryFindMissingResource();
	virtual void OnExtractableResourceSet();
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
