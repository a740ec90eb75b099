#pragma once

#include "Components/SceneComponent.h"
#include "Progression/KRRecipeProducerInterface.h"
#include "KRResearchMachine.generated.h"

class AKRCharacterPlayer;
class UCurveFloat;
class UKRResearchRecipe;
class UKRSchematic;
class UStaticMesh;
class UStaticMeshComponent;

/** Shows the item that is being researched on a mesh component of its building. The server picks the mesh, and clients follow it. */
UCLASS( Blueprintable, ClassGroup=( Custom ), meta=( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRResearchMachine : public USceneComponent, public IKRRecipeProducerInterface
{
	GENERATED_BODY()

public:
	UKRResearchMachine();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	/** Sets the recipe that the user interface shows. Any class that is no research recipe clears it. */
	UFUNCTION( BlueprintCallable, Category = "Research" )
	void SetResearchRecipe( TSubclassOf<UKRResearchRecipe> researchRecipe );
	UFUNCTION( BlueprintCallable, Category = "Research" )
	void SetMachineUser( AKRCharacterPlayer* player );
	UFUNCTION( BlueprintPure, Category = "Research" )
	AKRCharacterPlayer* GetMachineUser() const { return mPlayerUsingMachine; }

	/** Sets the component that shows the item. Content calls this on every machine. */
	UFUNCTION( BlueprintCallable, Category = "Research" )
	void SetResearchMeshComponent( UStaticMeshComponent* staticMeshComponent );
	UFUNCTION( BlueprintPure, Category = "Research" )
	UStaticMeshComponent* GetResearchMeshComponent() const { return mResearchingMeshComponent; }
	UFUNCTION( BlueprintCallable, Category = "Research" )
	void SetResearchMeshCurveScale( UCurveFloat* curveScale );

	/** Returns whether any research is ongoing in the world. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	bool IsResearchBeingConducted() const;

	/** Shows mResearchingMesh on the mesh component, or hides that component if there is no mesh. */
	UFUNCTION()
	void OnRep_ResearchMesh();

protected:
	/** Shows the first item of the schematic's cost. A research without a cost changes nothing. */
	UFUNCTION()
	void OnResearchStarted( TSubclassOf<UKRSchematic> schematic );
	/** Hides the item, whichever research has completed. */
	UFUNCTION()
	void OnResearchConcluded( TSubclassOf<UKRSchematic> schematic );

	UPROPERTY( Replicated, BlueprintReadOnly, Category = "Research" )
	TSubclassOf<UKRResearchRecipe> mCurrentResearchRecipe;

	UPROPERTY( Replicated )
	TObjectPtr<AKRCharacterPlayer> mPlayerUsingMachine;

	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mResearchingMeshComponent;

	/** The mesh of the item that is being researched, or null. */
	UPROPERTY( ReplicatedUsing=OnRep_ResearchMesh )
	TObjectPtr<UStaticMesh> mResearchingMesh;

	/** The scale of the shown mesh in percent, over the radius of its bounding sphere. */
	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	TObjectPtr<UCurveFloat> mItemScaleCurve;

private:
	void SetResearchingMesh( UStaticMesh* mesh );
	/** Lets the next change replicate although the building is dormant. */
	void FlushOwnerDormancy();
};
