#pragma once

#include "Replication/KRStaticReplicatedActor.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "Save/KRSaveInterface.h"
#include "KRBeacon.generated.h"

/**
 * The forerunner of map markers, which old worlds may still contain. When it begins play on the server, it replaces itself with a marker. If the map has no
 * room for one, the beacon is saved, and tries again in the next session.
 */
UCLASS( config=Engine )
class TESSELLARIS_API AKRBeacon : public AKRStaticReplicatedActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	bool ShouldSave_Implementation() const override { return true; }

	// Content answers these with what the marker is to look like.
	UFUNCTION( BlueprintImplementableEvent, Category = "Beacon" )
	FLinearColor GetRepresentationColor();
	UFUNCTION( BlueprintImplementableEvent, Category = "Beacon" )
	FText GetRepresentationText();
	UFUNCTION( BlueprintImplementableEvent, Category = "Beacon" )
	ECompassViewDistance GetCompassViewDistance();

private:
	UPROPERTY( EditDefaultsOnly, Category = "Beacon" )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;
};
