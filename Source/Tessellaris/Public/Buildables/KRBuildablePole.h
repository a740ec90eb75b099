#pragma once

#include "Buildables/KRBuildablePoleBase.h"
#include "KRBuildablePole.generated.h"

class UKRColoredInstanceMeshProxy;

/** A post whose top carries a point that belts snap to. It chooses the variant of its mesh once, when it first begins play. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePole : public AKRBuildablePoleBase
{
	GENERATED_BODY()

public:
	/** The name of the mesh component. */
	static const FName PoleMeshName;

	AKRBuildablePole( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	TArray<FInstanceData> GetActorLightweightInstanceData_Implementation() const override;
	void SetupInstances_Native( bool bInitializeHidden = false ) override;

	float GetStackHeight() const override { return mUseStaticHeight ? mStackHeight : mHeight + mStackHeight; }

	/** Call it before the pole begins play. */
	void SetPoleHeight( float height ) { mHeight = height; }

	/** The height of the top above the actor. */
	UPROPERTY( SaveGame, Replicated )
	float mHeight = 100.f;

	/** The post. A lightweight pole has none. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Pole" )
	TObjectPtr<UKRColoredInstanceMeshProxy> mPoleComponentProxy;

	/** The snap point at the top. */
	UPROPERTY( EditAnywhere, Category = "Pole" )
	TObjectPtr<UKRFactoryConnectionComponent> mSnapOnly0;

	/** The mesh of the chosen variant. A loaded or replicated pole does not know it. */
	UPROPERTY()
	TObjectPtr<UStaticMesh> mPoleMesh;

	/** The index of the chosen variant in the descriptor's height meshes and in the class's instance data; -1 until it is chosen. */
	UPROPERTY( SaveGame, Replicated )
	int8 mSelectedPoleVersion = INDEX_NONE;

	/** Whether the pole's hologram keeps a fixed height. */
	UPROPERTY( EditDefaultsOnly, Category = "Pole" )
	bool mUseStaticHeight = false;

protected:
	/** Moves the snap point to the pole's height. */
	virtual void SetupConnectionComponent();

private:
	void SelectVersion();
	/** Returns the instance of the chosen variant, or null. */
	const FInstanceData* FindSelectedInstance() const;
};

/** A pole that is drawn only as an instance. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePoleLightweight : public AKRBuildablePole
{
	GENERATED_BODY()

public:
	AKRBuildablePoleLightweight( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );
};

/** A pole that can stand on another. Its snap point stays where its class places it. */
UCLASS( Abstract )
class TESSELLARIS_API AKRConveyorPoleStackable : public AKRBuildablePole
{
	GENERATED_BODY()

protected:
	void SetupConnectionComponent() override {}
};
