#pragma once

#include "KRSubsystem.h"
#include "KRActorRepresentationManager.generated.h"

class UKRActorRepresentation;

/** Manages the representations of actors on the map and the compass. */
UCLASS()
class TESSELLARIS_API AKRActorRepresentationManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRActorRepresentationManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRActorRepresentationManager* Get( const UObject* worldContext );

	/** Creates the record of an actor that implements IKRActorRepresentationInterface, or returns null. A null class stands for the base class. */
	UKRActorRepresentation* CreateAndAddNewRepresentation(
		AActor* realActor, bool isLocal = false, TSubclassOf<UKRActorRepresentation> representationClass = nullptr );
	// These return false for an actor without a record.
	bool UpdateRepresentationOfActor( AActor* realActor );
	bool RemoveRepresentationOfActor( AActor* realActor );

	// These take a record that the caller has made and set up.
	void AddRepresentation( UKRActorRepresentation* representation ) { mAllRepresentations.Add( representation ); }
	void RemoveRepresentation( UKRActorRepresentation* representation ) { mAllRepresentations.Remove( representation ); }
	/** Returns false for a record that was not added. */
	bool UpdateRepresentation( UKRActorRepresentation* representation );

	const TArray<TObjectPtr<UKRActorRepresentation>>& GetAllRepresentations() const { return mAllRepresentations; }
	UKRActorRepresentation* FindActorRepresentation( AActor* realActor ) const { return mRepresentationsByActor.FindRef( realActor ); }

private:
	// TODO(Representation): replicating the records, and the events of the map and the compass.
	UPROPERTY()
	TMap<TObjectPtr<AActor>, TObjectPtr<UKRActorRepresentation>> mRepresentationsByActor;

	UPROPERTY()
	TArray<TObjectPtr<UKRActorRepresentation>> mAllRepresentations;
};
