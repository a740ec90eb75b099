/*
 * Answers the representation interface from the marker's own fields: the images come from class
 * defaults, the colour from a content event, the text by replication.
 */
#pragma once

#include "GameFramework/Actor.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "KRDeathMarker.generated.h"

/** Marks the place where a player has died on the map and the compass. Content spawns it, gives it a text and adds its representation. */
UCLASS( config = Engine )
class TESSELLARIS_API AKRDeathMarker : public AActor, public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	AKRDeathMarker();

	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	bool AddAsRepresentation() override;
	bool UpdateRepresentation() override { return false; }
	UTexture2D* GetActorRepresentationTexture() override { return mActorRepresentationTexture; }
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterialInstance; }
	FText GetActorRepresentationText() override { return mMapText; }
	/* Changes only this machine's copy; clients receive the text if the server sets it. */
	void SetActorRepresentationText( const FText& newText ) override { mMapText = newText; }
	FLinearColor GetActorRepresentationColor() override { return GetDefaultRepresentationColor(); }
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_Player; }

protected:
	/* Runs on each colour query, as nothing is cached; without an implementation in content, it
	   returns a zeroed colour. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Representation" )
	FLinearColor GetDefaultRepresentationColor();

private:
	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;

	/* Arrives on clients without a notify, so whatever has already read the text must ask again to
	   see a change. */
	UPROPERTY( Replicated )
	FText mMapText;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;
};
