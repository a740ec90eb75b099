/*
 * Answers questions about a resource type from its descriptor class alone, so callers need no
 * instance. The getters share one path: ReadDescriptor receives the class, a pointer to the field
 * and a fallback of the field's type, which is null for assets, -1 for numbers, red for the ping
 * color and Metal for the audio name. CanBeHandMined stands apart, because it tests the form of
 * the resource. The nodes use these answers to set up their decal and box, to work out extraction
 * speed and to decide what a player may do.
 */
#include "Resources/KRResourceDescriptor.h"

#include "Engine/StaticMesh.h"
#include "Engine/Texture2D.h"
#include "Materials/Material.h"
#include "Materials/MaterialInstance.h"
#include "Particles/ParticleSystem.h"
#include "Resources/DescriptorAccess.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceDescriptor )

UStaticMesh* UKRResourceDescriptor::GetDepositMesh( TSubclassOf<UKRResourceDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRResourceDescriptor::mDepositMesh, nullptr, nullptr );
}

UMaterialInstance* UKRResourceDescriptor::GetDepositMaterial( TSubclassOf<UKRResourceDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRResourceDescriptor::mDepositMaterial, nullptr, nullptr );
}

UMaterial* UKRResourceDescriptor::GetDecalMaterial( TSubclassOf<UKRResourceDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRResourceDescriptor::mDecalMaterial, nullptr, nullptr );
}

float UKRResourceDescriptor::GetDecalSize( TSubclassOf<UKRResourceDescriptor> inClass )
{
	// The fallback of -1 cannot be mistaken for a real size. UpdateMeshFromDescriptor uses the
	// result for both the decal and the collision box.
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRResourceDescriptor::mDecalSize, -1.f, nullptr );
}

FLinearColor UKRResourceDescriptor::GetPingColor( TSubclassOf<UKRResourceDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRResourceDescriptor::mPingColor, FLinearColor::Red, nullptr );
}

float UKRResourceDescriptor::GetCollectSpeedMultiplier( TSubclassOf<UKRResourceDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRResourceDescriptor::mCollectSpeedMultiplier, -1.f, nullptr );
}

UTexture2D* UKRResourceDescriptor::GetCompasTexture( TSubclassOf<UKRResourceDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRResourceDescriptor::mCompassTexture, nullptr, nullptr );
}

UParticleSystem* UKRResourceDescriptor::GetManualMiningParticle( TSubclassOf<UKRResourceDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRResourceDescriptor::mManualMiningParticle, nullptr, nullptr );
}

UParticleSystem* UKRResourceDescriptor::GetFactoryMiningParticle( TSubclassOf<UKRResourceDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRResourceDescriptor::mFactoryMiningParticle, nullptr, nullptr );
}

UParticleSystem* UKRResourceDescriptor::GetDestroyedParticle( TSubclassOf<UKRResourceDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRResourceDescriptor::mDestroyedParticle, nullptr, nullptr );
}

FName UKRResourceDescriptor::GetManualMiningAudioName( TSubclassOf<UKRResourceDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Silent>( inClass, &UKRResourceDescriptor::mManualMiningAudioName, FName( TEXT( "Metal" ) ), nullptr );
}

// The null test comes first, so no class means false and GetForm is not called. RF_SOLID is the
// one form accepted, and a node of another form reports the non-conveyor use state instead.
bool UKRResourceDescriptor::CanBeHandMined( TSubclassOf<UKRResourceDescriptor> inClass ) { return inClass && GetForm( inClass ) == EResourceForm::RF_SOLID; }
