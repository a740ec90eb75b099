/*
 * Turns the collision configuration into channel names, default responses, lists of object and
 * trace types, and ready profiles that are looked up by name. The first call of Get loads it all.
 * The order within LoadProfileConfig matters: channels are named first, because profiles refer to
 * them by name, and edits come last, because they change finished profiles. The default responses
 * are also copied to GDefaultResponses, from which each new response container starts.
 */
#include "Engine/CollisionProfile.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(CollisionProfile)

DEFINE_LOG_CATEGORY_STATIC(LogCollisionProfile, Warning, All);

const FName UCollisionProfile::NoCollision_ProfileName(TEXT("NoCollision"));
const FName UCollisionProfile::BlockAll_ProfileName(TEXT("BlockAll"));
const FName UCollisionProfile::BlockAllDynamic_ProfileName(TEXT("BlockAllDynamic"));
const FName UCollisionProfile::PhysicsActor_ProfileName(TEXT("PhysicsActor"));
const FName UCollisionProfile::Pawn_ProfileName(TEXT("Pawn"));
const FName UCollisionProfile::Vehicle_ProfileName(TEXT("Vehicle"));
const FName UCollisionProfile::DefaultProjectile_ProfileName(TEXT("DefaultProjectile"));
const FName UCollisionProfile::CustomCollisionProfileName(TEXT("Custom"));

// ---------------------------------------------------------------------------------------------------------------------
// Responses

/** The default response to each channel: 2 means to block. They are plain bytes, because they are needed before any object exists. */
static uint8 GDefaultResponses[32] = { 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2 };

// Takes the table as it is at this moment, so a container made before the configuration is loaded
// blocks all channels and is not updated afterwards.
FCollisionResponseContainer::FCollisionResponseContainer() { FMemory::Memcpy(EnumArray, GDefaultResponses, sizeof(EnumArray)); }

ECollisionChannel UEngineTypes::ConvertToCollisionChannel(ETraceTypeQuery TraceType)
{
	// The query type is a position in the list of trace types, not a channel number.
	return UCollisionProfile::Get()->ConvertToCollisionChannel(true, TraceType);
}
ECollisionChannel UEngineTypes::ConvertToCollisionChannel(EObjectTypeQuery ObjectType)
{
	return UCollisionProfile::Get()->ConvertToCollisionChannel(false, ObjectType);
}

// ---------------------------------------------------------------------------------------------------------------------
// Names

UCollisionProfile* UCollisionProfile::Get()
{
	// The static is initialised once, on first use. Code that LoadProfileConfig runs must not call
	// Get, because the initialisation would then enter itself.
	static UCollisionProfile* const Profile = []
	{
		UCollisionProfile* Default = GetMutableDefault<UCollisionProfile>();
		Default->LoadProfileConfig();
		return Default;
	}();
	return Profile;
}

void UCollisionProfile::LoadProfileConfig(bool bForceInit)
{
	if (bLoaded && !bForceInit)
	{
		return;
	}
	bLoaded = true;

	// The engine's own channels come first, and then those of the game's configuration.
	static const TCHAR* const EngineNames[] = { TEXT("WorldStatic"), TEXT("WorldDynamic"), TEXT("Pawn"), TEXT("Visibility"), TEXT("Camera"),
		TEXT("PhysicsBody"), TEXT("Vehicle"), TEXT("Destructible") };
	// A forced reload starts from scratch. DefaultResponses may still hold the previous
	// configuration, and the lists would otherwise gain each type twice.
	DefaultResponses.SetAllChannels(ECR_Block);
	ObjectTypes.Reset();
	TraceTypes.Reset();
	// One bit for each channel, set for the object types that count as static.
	StaticObjectTypes = 1u << ECC_WorldStatic;
	for (int32 Channel = 0; Channel < 32; ++Channel)
	{
		// Channels without an engine name get a numbered one, counted from 1: the channel after
		// ECC_GameTraceChannel1 is called GameTraceChannel2.
		ChannelNames[Channel] = Channel < (int32)UE_ARRAY_COUNT(EngineNames) ? FName(EngineNames[Channel])
			: Channel < ECC_GameTraceChannel1 ? FName(*FString::Printf(TEXT("EngineTraceChannel%d"), Channel - ECC_EngineTraceChannel1 + 1))
											  : FName(*FString::Printf(TEXT("GameTraceChannel%d"), Channel - ECC_GameTraceChannel1 + 1));
	}
	// The order is part of the interface, since ConvertToCollisionChannel uses the position as its
	// index: 2 is ECC_Pawn, and 3 is ECC_PhysicsBody, although its name stands at 5 in
	// EngineNames. Channels from the configuration follow behind.
	for (const ECollisionChannel Channel : { ECC_WorldStatic, ECC_WorldDynamic, ECC_Pawn, ECC_PhysicsBody, ECC_Vehicle, ECC_Destructible })
	{
		ObjectTypes.Add(Channel);
	}
	TraceTypes.Add(ECC_Visibility);
	TraceTypes.Add(ECC_Camera);
	for (const FCustomChannelSetup& Setup : DefaultChannelResponses)
	{
		// Both the name table and the bit mask have room for 32 channels, so a higher number must
		// not get past this point.
		if (Setup.Channel >= 32 || Setup.Name.IsNone())
		{
			UE_LOG(LogCollisionProfile, Warning, TEXT("DefaultChannelResponses: the channel \"%s\" has no name or an invalid number"), *Setup.Name.ToString());
			continue;
		}
		// Replaces the numbered name. Profiles must use the new one, because the old one is no
		// longer found.
		ChannelNames[Setup.Channel] = Setup.Name;
		DefaultResponses.SetResponse(Setup.Channel, Setup.DefaultResponse);
		(Setup.bTraceType ? TraceTypes : ObjectTypes).Add(Setup.Channel);
		StaticObjectTypes |= Setup.bStaticObject ? 1u << Setup.Channel : 0u;
	}
	// Response containers made from here on start with the configured defaults.
	FMemory::Memcpy(GDefaultResponses, DefaultResponses.EnumArray, sizeof(GDefaultResponses));

	ProfileIndices.Reset();
	for (int32 Index = 0; Index < Profiles.Num(); ++Index)
	{
		FCollisionResponseTemplate& Profile = Profiles[Index];
		// A copy, because the lookup takes its name by non-const reference.
		FName TypeName = Profile.ObjectTypeName;
		const int32 Channel = ReturnContainerIndexFromChannelName(TypeName);
		if (Channel == INDEX_NONE)
		{
			UE_LOG(LogCollisionProfile, Warning, TEXT("Profile \"%s\": there is no object type \"%s\""), *Profile.Name.ToString(),
				*Profile.ObjectTypeName.ToString());
		}
		// A profile with an unknown object type stays usable, as WorldStatic.
		Profile.ObjectType = static_cast<ECollisionChannel>(Channel == INDEX_NONE ? ECC_WorldStatic : Channel);
		// Each profile starts from the defaults, so its custom responses need to list just the
		// exceptions. The assignment also removes what an earlier load or edit left here.
		Profile.ResponseToChannels = DefaultResponses;
		ResolveResponses(Profile.CustomResponses, Profile.Name, Profile.ResponseToChannels);
		// If two profiles share a name, the later one is found.
		ProfileIndices.Add(Profile.Name, Index);
	}
	// Edits go on top of the resolved responses, so channels they do not mention keep their value.
	// Several edits of one profile apply in turn, and the last one wins for a channel.
	for (const FCustomProfile& Edit : EditProfiles)
	{
		if (const int32* Index = ProfileIndices.Find(Edit.Name))
		{
			ResolveResponses(Edit.CustomResponses, Edit.Name, Profiles[*Index].ResponseToChannels);
		}
		else
		{
			UE_LOG(LogCollisionProfile, Warning, TEXT("EditProfiles: there is no profile \"%s\""), *Edit.Name.ToString());
		}
	}
}

void UCollisionProfile::ResolveResponses(const TArray<FResponseChannel>& Responses, FName ProfileName, FCollisionResponseContainer& InOut) const
{
	for (const FResponseChannel& Response : Responses)
	{
		FName Name = Response.Channel;
		const int32 Channel = ReturnContainerIndexFromChannelName(Name);
		if (Channel == INDEX_NONE)
		{
			UE_LOG(LogCollisionProfile, Warning, TEXT("Profile \"%s\": there is no channel \"%s\""), *ProfileName.ToString(), *Response.Channel.ToString());
			// An unknown channel costs just its own entry; the remaining responses are still
			// applied.
			continue;
		}
		InOut.SetResponse(static_cast<ECollisionChannel>(Channel), Response.Response);
	}
}

const FCollisionResponseTemplate* UCollisionProfile::FindProfile(FName ProfileName) const
{
	const int32* Index = ProfileIndices.Find(ProfileName);
	// Points into Profiles, so the result must not be kept across a change to that array.
	return Index ? &Profiles[*Index] : nullptr;
}

bool UCollisionProfile::GetChannelAndResponseParams(FName ProfileName, ECollisionChannel& CollisionChannel, FCollisionResponseParams& ResponseParams)
{
	if (const FCollisionResponseTemplate* Profile = Get()->FindProfile(ProfileName))
	{
		CollisionChannel = Profile->ObjectType;
		ResponseParams = FCollisionResponseParams(Profile->ResponseToChannels);
		return true;
	}
	// The output parameters are left untouched on failure, so the caller has to check the result
	// before using them.
	UE_LOG(LogCollisionProfile, Warning, TEXT("There is no collision profile \"%s\""), *ProfileName.ToString());
	return false;
}

int32 UCollisionProfile::ReturnContainerIndexFromChannelName(FName& InOutDisplayName) const
{
	for (int32 Channel = 0; Channel < 32; ++Channel)
	{
		// FName comparison ignores case, so the spelling in the configuration may differ in that.
		if (ChannelNames[Channel] == InOutDisplayName)
		{
			return Channel;
		}
	}
	return INDEX_NONE;
}

ECollisionChannel UCollisionProfile::ConvertToCollisionChannel(bool TraceType, int32 Index) const
{
	const TArray<TEnumAsByte<ECollisionChannel>>& List = TraceType ? TraceTypes : ObjectTypes;
	// An index outside the list gives ECC_MAX, which callers have to filter out.
	return List.IsValidIndex(Index) ? List[Index].GetValue() : ECC_MAX;
}
