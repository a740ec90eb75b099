#include "Player/KRPlayerControllerBase.h"

#include "Input/KRInputLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRPlayerControllerBase)

FText AKRPlayerControllerBase::GetKeyNameForUseAction()
{
	return UKRInputLibrary::FormatStringWithInputActionNames( this, FText::FromString( TEXT( "{PlayerActions_Use}" ) ), true );
}
