#pragma once

#include "Replication/KRStaticReplicatedActor.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "KRBeacon.generated.h"

/** The forerunner of map markers, which old worlds may still contain. When it begins play on the server, it replaces itself with a marker. */
UCLASS( config=Engine )
class TESSELLARIS_API AKRBeacon : public AKRStaticReplicatedActor
{
	GENERATED_BODY()

public:
	void BeginPlay() override;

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
