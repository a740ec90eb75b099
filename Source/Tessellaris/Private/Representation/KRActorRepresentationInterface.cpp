#include "Representation/KRActorRepresentationInterface.h"

#include "Engine/Texture2D.h"
#include "Materials/MaterialInterface.h"
#include "Representation/KRActorRepresentationManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRActorRepresentationInterface)

/** Returns the manager of the actor's world, or null when the actor has no authority. */
static AKRActorRepresentationManager* FindManagerWithAuthority( const AActor* actor )
{
	return actor->HasAuthority() ? AKRActorRepresentationManager::Get( actor->GetWorld() ) : nullptr;
}

bool IKRActorRepresentationInterface::AddAsRepresentation() { return CreateReplicatedRecord( nullptr ) != nullptr; }

UKRActorRepresentation* IKRActorRepresentationInterface::CreateReplicatedRecord( UClass* representationClass )
{
	AActor* const Actor = CastChecked<AActor>( this );
	AKRActorRepresentationManager* const Manager = FindManagerWithAuthority( Actor );
	return Manager ? Manager->CreateAndAddNewRepresentation( Actor, false, representationClass ) : nullptr;
}

bool IKRActorRepresentationInterface::UpdateRepresentation()
{
	AActor* const Actor = CastChecked<AActor>( this );
	AKRActorRepresentationManager* const Manager = FindManagerWithAuthority( Actor );
	return Manager && Manager->UpdateRepresentationOfActor( Actor );
}

bool IKRActorRepresentationInterface::RemoveAsRepresentation()
{
	AActor* const Actor = CastChecked<AActor>( this );
	AKRActorRepresentationManager* const Manager = FindManagerWithAuthority( Actor );
	return Manager && Manager->RemoveRepresentationOfActor( Actor );
}

FVector IKRActorRepresentationInterface::GetRealActorLocation() { return CastChecked<AActor>( this )->GetActorLocation(); }
