#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRDecorHologram.generated.h"

class UStaticMesh;

/** The preview of a decoration. It shows the mesh that the recipe's decor descriptor names, and can be placed anywhere. */
UCLASS()
class TESSELLARIS_API AKRDecorHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

protected:
	void CheckValidPlacement() override {}
	USceneComponent* SetupComponent(
		USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName ) override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

private:
	/** Null if the recipe's product is no decor descriptor. */
	UPROPERTY( Replicated )
	TObjectPtr<UStaticMesh> mDecorMesh;
};
