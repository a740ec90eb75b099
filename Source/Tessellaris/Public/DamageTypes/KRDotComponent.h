#pragma once

#include "Components/SceneComponent.h"
#include "DamageTypes/KRDamageOverTime.h"
#include "KRDotComponent.generated.h"

class UKRDotReceiverComponent;

/** A source of damage over time. While it is active, it affects the actors that overlap its owner. It must be attached to a primitive component. */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRDotComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	UKRDotComponent();

	void Activate( bool reset = false ) override;
	void Deactivate() override;

	/** Adds the owner to the sources on the actor's receiver, or removes it. Does nothing for an actor without a receiver. */
	void RegisterDOTForActor( AActor* actor, bool shouldRegister );

	UPROPERTY( EditAnywhere, Category = "Damage Over Time" )
	TSubclassOf<UKRDamageOverTime> mDotClass;

protected:
	void OnRegister() override;
	void OnUnregister() override;

private:
	UFUNCTION()
	void OnActorBeginOverlap( AActor* overlappedActor, AActor* otherActor );
	UFUNCTION()
	void OnActorEndOverlap( AActor* overlappedActor, AActor* otherActor );

	/** Reaches an actor that overlapped before it had its receiver. */
	void OnDOTReceiverCreated( UKRDotReceiverComponent* dotReceiver );
	void RegisterDOTForOverlappingActors( bool shouldRegister );

	/** The actors that overlap the owner, whether or not they have a receiver. */
	UPROPERTY()
	TArray<TObjectPtr<AActor>> mOverlappingActor;
};
