#include "Character/KRCharacterBase.h"

#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRCharacterBase)

AKRCharacterBase::AKRCharacterBase( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{}

void AKRCharacterBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRCharacterBase, mIsPossessed );
}

void AKRCharacterBase::PossessedBy( AController* newController )
{
	Super::PossessedBy( newController );
	mIsPossessed = true;
}

void AKRCharacterBase::UnPossessed()
{
	Super::UnPossessed();
	mIsPossessed = false;
}
