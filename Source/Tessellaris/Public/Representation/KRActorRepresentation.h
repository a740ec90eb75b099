#pragma once

#include "Representation/KRActorRepresentationInterface.h"
#include "UObject/Object.h"
#include "KRActorRepresentation.generated.h"

class AActor;

/** The record through which the map and the compass know of an actor. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRActorRepresentation : public UObject
{
	GENERATED_BODY()

public:
	/** Binds the record to an actor that implements IKRActorRepresentationInterface, and copies its answers. */
	void SetupActorRepresentation( AActor* realActor, bool isLocal );
	/** Copies the actor's answers again. */
	void UpdateActorRepresentation();

	/** Returns the manager that the record was made for, which is its outer. */
	AKRActorRepresentationManager* GetActorRepresentationManager() const;
	AActor* GetRealActor() const { return mRealActor; }
	FVector GetActorLocation() const { return mActorLocation; }
	UTexture2D* GetRepresentationTexture() const { return mRepresentationTexture; }
	FText GetRepresentationText() const { return mRepresentationText; }
	ERepresentationType GetRepresentationType() const { return mRepresentationType; }

protected:
	// TODO(Representation): the record's other fields, and its replication.
	bool mIsLocal = false;

	UPROPERTY()
	TObjectPtr<AActor> mRealActor;

	UPROPERTY()
	FVector mActorLocation = FVector::ZeroVector;

	UPROPERTY()
	TObjectPtr<UTexture2D> mRepresentationTexture;

	UPROPERTY()
	FText mRepresentationText;

	UPROPERTY()
	ERepresentationType mRepresentationType = ERepresentationType::RT_Default;
};
