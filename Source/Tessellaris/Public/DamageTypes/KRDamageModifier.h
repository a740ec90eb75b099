#pragma once

#include "DamageTypes/KRDamageType.h"
#include "Templates/SubclassOf.h"
#include "KRDamageModifier.generated.h"

class USkinnedMeshComponent;

/** How a modifier changes an amount of damage. */
UENUM( BlueprintType )
enum class EDamageModifierType : uint8
{
	DMT_Multiplicative,
	DMT_Additive,
};

/** Changes all damage of one type that a health component takes. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FDamageModifier
{
	GENERATED_BODY()

	/** Returns whether the class is DamageType or derives from it; false if either is null. */
	bool AppliesTo( const UClass* damageTypeClass ) const;
	float Apply( float damage ) const;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Damage" )
	TSubclassOf<UKRDamageType> DamageType;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Damage" )
	EDamageModifierType DamageModifierType = EDamageModifierType::DMT_Multiplicative;

	/** The factor or the addend. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Damage" )
	float DamageModifier = 1.f;

	/** Whoever added the modifier, so that it can be removed again. */
	UPROPERTY( BlueprintReadOnly, Category = "Damage" )
	TObjectPtr<UObject> AppliedBy;
};

/** Changes the damage of the hits on one bone of a character, which makes the bone a weak spot or armour. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FBoneDamageModifier
{
	GENERATED_BODY()

	/** Returns whether the modifier applies to a hit. Without a mesh, child bones do not match. */
	bool AppliesTo( const UClass* damageTypeClass, FName hitBone, const USkinnedMeshComponent* mesh ) const;
	float Apply( float damage ) const;
	bool IsWeakSpot() const { return Apply( 1.f ) > 1.f; }
	bool IsArmor() const { return Apply( 1.f ) < 1.f; }

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Damage" )
	FName BoneName;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Damage" )
	EDamageModifierType DamageModifierType = EDamageModifierType::DMT_Multiplicative;

	/** The factor or the addend. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Damage" )
	float DamageModifier = 1.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Damage" )
	bool IncludeChildBones = false;

	/** Damage of exactly these classes is never modified. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Damage" )
	TArray<TSubclassOf<UKRDamageType>> DamageTypesBlackList;

	/** Unless this is empty, only damage of exactly these classes is modified. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Damage" )
	TArray<TSubclassOf<UKRDamageType>> DamageTypesWhiteList;
};
