/*
 * Picks the icons of a creature and swaps them for substitutes if the creature is an arachnid and
 * the arachnophobia setting is on.
 */
#include "Creature/KRCreatureDescriptor.h"

#include "HAL/IConsoleManager.h"
#include "KRConstants.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureDescriptor )

bool UKRCreatureDescriptor::NeedsArachnophobiaIcon() const
{
	if( !mCreatureClass || !mCreatureClass.GetDefaultObject()->GetIsArachnid() )
	{
		return false;
	}
	// The setting is read at each request; a missing console variable counts as off.
	const IConsoleVariable* const ArachnophobiaMode = IConsoleManager::Get().FindConsoleVariable( KRUserSettingName::ArachnophobiaMode );
	return ArachnophobiaMode && ArachnophobiaMode->GetBool();
}

UTexture2D* UKRCreatureDescriptor::Internal_GetSmallIcon() const
{
	return NeedsArachnophobiaIcon() ? mSmallIconArachnophobiaMode.Get() : Super::Internal_GetSmallIcon();
}

UTexture2D* UKRCreatureDescriptor::Internal_GetBigIcon() const
{
	return NeedsArachnophobiaIcon() ? mBigIconArachnophobiaMode.Get() : Super::Internal_GetBigIcon();
}
