#include "DamageTypes/KRDotComponent.h"

#include "Components/PrimitiveComponent.h"
#include "DamageTypes/KRDotReceiverComponent.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDotComponent )

UKRDotComponent::UKRDotComponent() { bAutoActivate = true; }

void UKRDotComponent::OnRegister()
{
	Super::OnRegister();
	if( !GetWorld()->IsGameWorld() )
	{
		return;
	}
	if( GetOwner() && Cast<UPrimitiveComponent>( GetAttachParent() ) )
	{
		GetOwner()->OnActorBeginOverlap.AddUniqueDynamic( this, &UKRDotComponent::OnActorBeginOverlap );
		GetOwner()->OnActorEndOverlap.AddUniqueDynamic( this, &UKRDotComponent::OnActorEndOverlap );
	}
	UKRDotReceiverComponent::OnDOTReceiverCreated.AddUObject( this, &UKRDotComponent::OnDOTReceiverCreated );
}

void UKRDotComponent::OnUnregister()
{
	if( GetOwner() )
	{
		GetOwner()->OnActorBeginOverlap.RemoveDynamic( this, &UKRDotComponent::OnActorBeginOverlap );
		GetOwner()->OnActorEndOverlap.RemoveDynamic( this, &UKRDotComponent::OnActorEndOverlap );
	}
	UKRDotReceiverComponent::OnDOTReceiverCreated.RemoveAll( this );
	Super::OnUnregister();
}

void UKRDotComponent::Activate( bool reset )
{
	const bool WasActive = IsActive();
	Super::Activate( reset );
	if( reset || ( IsActive() && !WasActive ) )
	{
		RegisterDOTForOverlappingActors( true );
	}
}

void UKRDotComponent::Deactivate()
{
	Super::Deactivate();
	RegisterDOTForOverlappingActors( false );
}

void UKRDotComponent::OnActorBeginOverlap( AActor* overlappedActor, AActor* otherActor )
{
	mOverlappingActor.AddUnique( otherActor );
	if( IsActive() )
	{
		RegisterDOTForActor( otherActor, true );
	}
}

void UKRDotComponent::OnActorEndOverlap( AActor* overlappedActor, AActor* otherActor )
{
	mOverlappingActor.Remove( otherActor );
	RegisterDOTForActor( otherActor, false );
}

void UKRDotComponent::OnDOTReceiverCreated( UKRDotReceiverComponent* dotReceiver )
{
	if( IsValid( dotReceiver ) && IsActive() && mOverlappingActor.Contains( dotReceiver->GetOwner() ) )
	{
		dotReceiver->RegisterActiveDOT( mDotClass, GetOwner() );
	}
}

void UKRDotComponent::RegisterDOTForOverlappingActors( bool shouldRegister )
{
	for( AActor* const Actor : TArray<TObjectPtr<AActor>>( mOverlappingActor ) )
	{
		RegisterDOTForActor( Actor, shouldRegister );
	}
}

void UKRDotComponent::RegisterDOTForActor( AActor* actor, bool shouldRegister )
{
	UKRDotReceiverComponent* const Receiver = IsValid( actor ) ? actor->FindComponentByClass<UKRDotReceiverComponent>() : nullptr;
	if( !Receiver )
	{
		return;
	}
	if( shouldRegister )
	{
		Receiver->RegisterActiveDOT( mDotClass, GetOwner() );
	}
	else
	{
		Receiver->UnregisterActiveDOT( mDotClass, GetOwner() );
	}
}
