#include "DamageTypes/KRDamageModifier.h"

#include "Components/SkinnedMeshComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDamageModifier )

static float ModifyDamage( float damage, EDamageModifierType type, float modifier )
{
	return type == EDamageModifierType::DMT_Additive ? damage + modifier : damage * modifier;
}

bool FDamageModifier::AppliesTo( const UClass* damageTypeClass ) const { return DamageType && damageTypeClass && damageTypeClass->IsChildOf( DamageType ); }

float FDamageModifier::Apply( float damage ) const { return ModifyDamage( damage, DamageModifierType, DamageModifier ); }

bool FBoneDamageModifier::AppliesTo( const UClass* damageTypeClass, FName hitBone, const USkinnedMeshComponent* mesh ) const
{
	const auto IsHitType = [ damageTypeClass ]( const UClass* listed ) { return listed == damageTypeClass; };
	if( DamageTypesBlackList.ContainsByPredicate( IsHitType ) || ( !DamageTypesWhiteList.IsEmpty() && !DamageTypesWhiteList.ContainsByPredicate( IsHitType ) ) )
	{
		return false;
	}
	return BoneName == hitBone || ( IncludeChildBones && mesh && mesh->BoneIsChildOf( hitBone, BoneName ) );
}

float FBoneDamageModifier::Apply( float damage ) const { return ModifyDamage( damage, DamageModifierType, DamageModifier ); }
