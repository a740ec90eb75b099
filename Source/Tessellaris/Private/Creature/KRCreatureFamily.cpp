/*
 * Answers how one creature family feels about another: an explicit entry wins, then a family
 * related by inheritance is friendly, then the default applies.
 */
#include "Creature/KRCreatureFamily.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureFamily )

ECreatureFamilyHostility UKRCreatureFamily::GetHostilityTowards( TSubclassOf<UKRCreatureFamily> otherFamily ) const
{
	if( !IsValid( otherFamily ) )
	{
		return mDefaultResponse;
	}
	if( const ECreatureFamilyHostility* const Hostility = mFamilyHostility.Find( otherFamily ) )
	{
		return *Hostility;
	}
	// Either side may be the ancestor.
	const bool IsRelated = otherFamily->IsChildOf( GetClass() ) || GetClass()->IsChildOf( otherFamily );
	return IsRelated ? ECreatureFamilyHostility::CFH_Friendly : mDefaultResponse;
}
