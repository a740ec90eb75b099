#pragma once

#include "Map/KRMapMarker.h"
#include "Save/KRSaveInterface.h"
#include "UObject/Object.h"
#include "KRHighlightedMarker.generated.h"

class UKRActorRepresentation;
class UNiagaraComponent;
class UStaticMeshComponent;

/** What a player has highlighted on the map. Representations are not saved, so each subclass saves what finds the representation again. */
UCLASS()
class TESSELLARIS_API UKRHighlightedMarker : public UObject, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	bool ShouldSave_Implementation() const override { return true; }

	/** After a load this is null until the representation has been found again. */
	UPROPERTY( Transient )
	TObjectPtr<UKRActorRepresentation> mActorRepresentation;

	/** Shows the highlight in the world if the settings name no effect. */
	UPROPERTY( Transient )
	TObjectPtr<UStaticMeshComponent> mStaticMeshComponent;

	UPROPERTY( Transient )
	TObjectPtr<UNiagaraComponent> mNiagaraComponent;
};

/** The highlight of an actor's representation. */
UCLASS()
class TESSELLARIS_API UKRHighlightedMarker_Actor : public UKRHighlightedMarker
{
	GENERATED_BODY()

public:
	UPROPERTY( SaveGame )
	TObjectPtr<UObject> mActor;
};

/** The highlight of a named marker or a stamp. */
UCLASS()
class TESSELLARIS_API UKRHighlightedMarker_MapMarker : public UKRHighlightedMarker
{
	GENERATED_BODY()

public:
	UPROPERTY( SaveGame )
	FMapMarker mMapMarker;
};
