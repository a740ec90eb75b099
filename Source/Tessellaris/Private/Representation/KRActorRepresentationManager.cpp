#include "Representation/KRActorRepresentationManager.h"

#include "KRGameState.h"
#include "Representation/KRActorRepresentation.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRActorRepresentationManager)

AKRActorRepresentationManager* AKRActorRepresentationManager::Get( UWorld* world )
{
	return AKRGameState::FindSubsystem( world, &AKRGameState::mActorRepresentationManager );
}

AKRActorRepresentationManager* AKRActorRepresentationManager::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mActorRepresentationManager );
}

UKRActorRepresentation* AKRActorRepresentationManager::CreateAndAddNewRepresentation(
	AActor* realActor, bool isLocal, TSubclassOf<UKRActorRepresentation> representationClass )
{
	if( !Cast<IKRActorRepresentationInterface>( realActor ) )
	{
		return nullptr;
	}
	UKRActorRepresentation* const Representation = NewObject<UKRActorRepresentation>(
		this, representationClass ? representationClass.Get() : UKRActorRepresentation::StaticClass() );
	Representation->SetupActorRepresentation( realActor, isLocal );
	RemoveRepresentationOfActor( realActor );
	mRepresentationsByActor.Add( realActor, Representation );
	AddRepresentation( Representation );
	return Representation;
}

bool AKRActorRepresentationManager::UpdateRepresentationOfActor( AActor* realActor )
{
	UKRActorRepresentation* const Representation = FindActorRepresentation( realActor );
	if( Representation )
	{
		Representation->UpdateActorRepresentation();
	}
	return Representation != nullptr;
}

bool AKRActorRepresentationManager::RemoveRepresentationOfActor( AActor* realActor )
{
	TObjectPtr<UKRActorRepresentation> Representation;
	if( !mRepresentationsByActor.RemoveAndCopyValue( realActor, Representation ) )
	{
		return false;
	}
	RemoveRepresentation( Representation );
	return true;
}

bool AKRActorRepresentationManager::UpdateRepresentation( UKRActorRepresentation* representation )
{
	if( !mAllRepresentations.Contains( representation ) )
	{
		return false;
	}
	representation->UpdateActorRepresentation();
	return true;
}
