#include "Representation/KRActorRepresentation.h"

#include "Engine/Texture2D.h"
#include "GameFramework/Actor.h"
#include "Representation/KRActorRepresentationManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRActorRepresentation)

void UKRActorRepresentation::SetupActorRepresentation( AActor* realActor, bool isLocal )
{
	mRealActor = realActor;
	mIsLocal = isLocal;
	UpdateActorRepresentation();
}

void UKRActorRepresentation::UpdateActorRepresentation()
{
	if( IKRActorRepresentationInterface* const Source = Cast<IKRActorRepresentationInterface>( mRealActor.Get() ) )
	{
		mActorLocation = Source->GetRealActorLocation();
		mRepresentationTexture = Source->GetActorRepresentationTexture();
		mRepresentationText = Source->GetActorRepresentationText();
		mRepresentationType = Source->GetActorRepresentationType();
	}
}

AKRActorRepresentationManager* UKRActorRepresentation::GetActorRepresentationManager() const { return Cast<AKRActorRepresentationManager>( GetOuter() ); }
