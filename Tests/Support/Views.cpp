/*
 * Turns what server and clients know of actors into text and compares it, so that a test gets one
 * readable line for each wrong thing and an empty text when nothing is wrong. FindCounterpart
 * leads from an object to the one that stands for it at the other end of a connection, and
 * Describe names references by the server's object, so that texts from different machines can be
 * compared. GetShownValues collects an actor's values by path, and AddDifferences compares two
 * such collections. The comparisons of values look twice, two seconds apart, and judge a value
 * only if it has stayed the same on both sides.
 */
#include "Views.h"

#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterBase.h"
#include "Components/SkeletalMeshComponent.h"
#include "Containers/StringConv.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Engine/Engine.h"
#include "Engine/Level.h"
#include "Engine/NetConnection.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "Equipment/KREquipment.h"
#include "Equipment/KRProjectile.h"
#include "GameFramework/Controller.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "Inventory/KRCrate.h"
#include "Inventory/KRItemPickup.h"
#include "Player/KRPlayerController.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Replication/KRConditionalReplicationInterface.h"
#include "UObject/CoreNet.h"
#include "UObject/Package.h"
#include "UObject/StructOnScope.h"
#include "UObject/UnrealType.h"
#include "World/KRFallingGiftBundle.h"

#include <algorithm>
#include <ranges>
#include <vector>

namespace
{
	/** Parts of the paths of values that may differ between two machines. */
	const FException OwnValuesOfAMachine[] = {
		{ TEXT("KRMapManager.GetFogOfWarTexture"), TEXT("Each machine draws its own texture.") },
		{ TEXT(".GetSessionBlueprintPath"), TEXT("Each player has a folder of his own.") },
		{ TEXT(".GenerateStationName"), TEXT("It draws a new name each time.") },
		{ TEXT(".mItemAdditions"), TEXT("A ring of changes, which a client fills from the moment at which it gets the items.") },
		{ TEXT(".mItemRemovals"), TEXT("A ring of changes, which a client fills from the moment at which it gets the items.") },
		{ TEXT("Uplink_C.mUploadTimer"), TEXT("A dormant container only tells when an upload begins or ends.") },
		{ TEXT(".GetCentralStorageUploadProgress"), TEXT("A dormant container only tells when an upload begins or ends.") },
		{ TEXT(".mLastServerSimulationState"), TEXT("It holds the time at which it has arrived.") },
		{ TEXT(".mCustomizationData"), TEXT("Each machine derives its floats, and the colours of the meshes are compared.") },
		{ TEXT("TrackPosition"), TEXT("A client steers its train only so close to the server's.") },
		{ TEXT("KRTrainReplicationActorShort.RootComponent.Relative"), TEXT("Only a server lets it follow the train, to find the players near it.") },
		{ TEXT(".GetTrackCurvature"), TEXT("A client steers its train only so close to the server's.") },
		{ TEXT(".GetWheelsetAngle"), TEXT("A client steers its train only so close to the server's.") },
		{ TEXT(".VehicleMesh.Relative"), TEXT("A client moves a vehicle only so close to the server's.") },
		{ TEXT(".DroneMovement."), TEXT("A client moves a drone only so close to the server's.") },
		{ TEXT(".MovementComp."), TEXT("Each machine has its own physics.") },
		{ TEXT(".GetSpeedInKMH"), TEXT("Each machine has its own physics.") },
		{ TEXT(".GetForwardSpeed"), TEXT("Each machine has its own physics.") },
		{ TEXT(".GetVelocityVector"), TEXT("Each machine has its own physics.") },
		{ TEXT(".GetFuelBurnRatio"), TEXT("Each machine has its own physics.") },
		{ TEXT(".CharMoveComp."), TEXT("Each machine has its own physics.") },
		{ TEXT("FallSpeed"), TEXT("Each machine has its own physics.") },
		{ TEXT(".mRagdollMeshLoc"), TEXT("A client moves a ragdoll only so close to the server's.") },
		{ TEXT(".CharacterMesh3P.Relative"), TEXT("A client moves a ragdoll only so close to the server's.") },
		{ TEXT(".CharacterMesh0.Relative"), TEXT("A client smooths the way of a character by moving his mesh.") },
		{ TEXT(".GetCameraComponentForwardVector"), TEXT("Nobody looks through the camera of another player.") },
		{ TEXT(".CameraSpringArm."), TEXT("Nobody looks through the camera of another player.") },
		{ TEXT(".GetWheelRotation"), TEXT("It counts the way that the client has seen.") },
		{ TEXT(".SupportMeshCompProxyHolder.bVisible"), TEXT("A pipe support is a mesh of its own at first, and an instance after its build effect.") },
		{ TEXT(".mColorSlot"), TEXT("Only saves from before swatches use it.") },
		{ TEXT(".SlidingShoe.HasPower"), TEXT("Only a server follows the power of a connection.") },
		{ TEXT(".GetLastFinishTimestamp"), TEXT("Only the server chooses the next event by it.") },
		{ TEXT(".GetLastActiveSchematic"), TEXT("Each machine remembers what it has seen.") },
		{ TEXT("IsSignificant"), TEXT("Each machine decides it by the distance of its own player.") },
		{ TEXT(".mBuildEffectInstignator"), TEXT("Only the effect of a new building reads it.") },
		{ TEXT(".mBuildEffectInstigator"), TEXT("Only the effect of a new vehicle reads it.") },
		{ TEXT(".mPortalData"), TEXT("Only a body that begins play reads it.") },
		{ TEXT(".mIsCheatFlyingSaved"), TEXT("Only a body that begins play reads it.") },
		{ TEXT(".mWaitingClientAttachDrivable"), TEXT("Only a body that begins play reads it.") },
		{ TEXT(".mCurrentMagazineObject"), TEXT("Each machine makes its own object.") },
		{ TEXT(".GetAmmoTypeDescriptor"), TEXT("Each machine makes its own object.") },
		{ TEXT("BuildGun_C.GetHitResult"), TEXT("Only the machine of its player aims it.") },
		{ TEXT(".GetCachedTarget"), TEXT("A machine calculates a path when a vehicle first drives on it there.") },
		{ TEXT(".GetCachedTimeToPrevious"), TEXT("A machine calculates a path when a vehicle first drives on it there.") },
		{ TEXT("KRWheeledVehicleInfo.mPlayerNametagColor"), TEXT("Only the server reads it, for the marker on the map, which has a colour of its own.") },
		{ TEXT("KRWheeledVehicleInfo.SkeletalMeshComponent0.Relative"), TEXT("A client moves it only while it stands for a vehicle that drives far away.") },
	};

	/** Returns the actor of another world that was loaded from the same place of the map, or null if it is gone or not loaded. */
	AActor* FindOfMap(const AActor& Actor, const UWorld& World)
	{
		// Worlds that play in the editor have a prefix in the names of their packages, which
		// differs from one world to the next. Without it, the same level has the same name
		// everywhere.
		const auto GetMapName = [](const ULevel& Level) { return UWorld::RemovePIEPrefix(Level.GetOutermost()->GetName()); };
		for (ULevel* const Level : World.GetLevels())
		{
			if (GetMapName(*Level) == GetMapName(*Actor.GetLevel()))
			{
				// Inside one level the name identifies the actor. An actor that is being destroyed
				// can still be found by its name, hence the test for validity.
				AActor* const Found = Cast<AActor>(StaticFindObjectFast(AActor::StaticClass(), Level, Actor.GetFName()));
				return IsValid(Found) ? Found : nullptr;
			}
		}
		// The other world has not loaded the level, as can happen with a streamed one.
		return nullptr;
	}

	/** Returns the object at one end of a connection for which an object at the other end stands, or null. */
	UObject* FindCounterpart(const UObject* Object, const APlayerController& From, const APlayerController& To)
	{
		// Climbs the outers until it reaches the actor, finds that one's counterpart, and then
		// descends again by name. For a component of a building, Outer is the building at the
		// other end, and the component is looked up inside it.
		if (Object && Object->GetTypedOuter<AActor>() && Object->IsNameStableForNetworking())
		{
			// Both ends make such a part of an actor. The connection gives it a number only when one end refers to it, and some never do.
			UObject* const Outer = FindCounterpart(Object->GetOuter(), From, To);
			// Without a counterpart of the outer there is nothing to search in, and the null is
			// passed down through all levels of the recursion.
			return Outer ? StaticFindObjectFast(Object->GetClass(), Outer, Object->GetFName()) : nullptr;
		}
		// Here the object is no part of an actor with a stable name: it is an actor, an asset, a
		// part made at run time, or null.
		if (const AActor* const Actor = Cast<AActor>(Object); Actor && Actor->IsNetStartupActor())
		{
			// Both ends have loaded it with the map, and it may have no number either.
			return FindOfMap(*Actor, *To.GetWorld());
		}
		// Actors spawned during play are matched by the number that the connection has given them.
		// An object without a number gives null, and so does one whose number the other end cannot
		// resolve.
		return To.GetNetConnection()->PackageMap->GetObjectFromNetGUID(From.GetNetConnection()->PackageMap->GetNetGUIDFromObject(Object), true);
	}

	/** Finds the server's object for one of this machine, or null. */
	using FFindOnServer = TFunctionRef<const UObject*(const UObject*)>;

	// Calls itself for the members of structs and the elements of arrays, so that floats and
	// references inside them get the same treatment as those outside.
	FString Describe(const FProperty* Property, const void* Value, FFindOnServer FindOnServer)
	{
		// The text of a float has a point and that of an integer has none. AreAlike relies on this
		// to decide which numbers may differ a little.
		if (const FNumericProperty* const Number = CastField<FNumericProperty>(Property); Number && Number->IsFloatingPoint())
		{
			return FString::Printf(TEXT("%.5f"), Number->GetFloatingPointPropertyValue(Value));
		}
		if (const FObjectPropertyBase* const Reference = CastField<FObjectPropertyBase>(Property))
		{
			const UObject* const Object = Reference->GetObjectPropertyValue(Value);
			// An object in a world may have another name on each machine, so the server's name is
			// used. Assets and classes have no world and keep their own name. A reference that is
			// null, or that has no counterpart, becomes "None".
			return GetNameSafe(Object && Object->GetWorld() ? FindOnServer(Object) : Object);
		}
		// The spaces around the brackets and elements let AreAlike split the text into words. An
		// array of the floats 1 and 2.5 becomes "( 1.00000 2.50000 )", and an empty one "( )".
		const auto DescribeAll = [&](int32 Num, auto GetElement)
		{
			FString Text = TEXT("( ");
			for (int32 Index = 0; Index < Num; ++Index)
			{
				Text += GetElement(Index) + TEXT(" ");
			}
			return Text + TEXT(")");
		};
		// A struct without any reflected property would give the same empty brackets whatever it
		// holds, so it is exported as a whole further down.
		if (const FStructProperty* const Struct = CastField<FStructProperty>(Property); Struct && Struct->Struct->PropertyLink)
		{
			TArray<const FProperty*> Members;
			for (const FProperty* const Member : TFieldRange<FProperty>(Struct->Struct))
			{
				Members.Add(Member);
			}
			return DescribeAll(
				Members.Num(), [&](int32 Index) { return Describe(Members[Index], Members[Index]->ContainerPtrToValuePtr<void>(Value), FindOnServer); });
		}
		if (const FArrayProperty* const Array = CastField<FArrayProperty>(Property))
		{
			const FScriptArrayHelper Elements(Array, Value);
			return DescribeAll(Elements.Num(), [&](int32 Index) { return Describe(Array->Inner, Elements.GetRawPtr(Index), FindOnServer); });
		}
		// What is left, such as integers, bools, names, strings and enums, is written in the
		// engine's own text form.
		FString Text;
		Property->ExportTextItem_Direct(Text, Value, nullptr, nullptr, PPF_None);
		return Text;
	}

	/** Returns whether a function only tells something about its object. */
	bool IsGetter(const UFunction& Function)
	{
		// The return value counts as a parameter, so a count of one means that the function can be
		// called without arguments. Pure and const together promise that the call does not change
		// the object, which matters because AddValues calls it in the middle of a test.
		return Function.NumParms == 1 && Function.GetReturnProperty() && Function.HasAllFunctionFlags(FUNC_BlueprintPure | FUNC_Const)
			&& !Function.HasAnyFunctionFlags(FUNC_Static);
	}

	/** Returns whether a client learns more of an actor while its window is open. */
	bool HasWindow(const AActor& Actor)
	{
		const auto IsConditional = [](const UObject* Object)
		{ return Object->GetClass()->ImplementsInterface(UKRConditionalReplicationInterface::StaticClass()); };
		// One component with the interface is enough, because the functions of the actor may pass
		// on what that component knows.
		return IsConditional(&Actor) || std::ranges::any_of(TInlineComponentArray<UActorComponent*>(&Actor), IsConditional);
	}

	// Adds the replicated properties, and the results of the getters if they are wanted. Both
	// ranges include what the class inherits.
	void AddValues(UObject* Object, const FString& Prefix, FFindOnServer FindOnServer, bool bWithFunctions, FSavedValues& OutValues)
	{
		for (const FProperty* const Property : TFieldRange<FProperty>(Object->GetClass()))
		{
			// Describe reads a single value, so fixed C arrays, whose dimension is above one, are
			// left out.
			if (Property->HasAnyPropertyFlags(CPF_Net) && Property->ArrayDim == 1)
			{
				OutValues.Add(Prefix + Property->GetName(), Describe(Property, Property->ContainerPtrToValuePtr<void>(Object), FindOnServer));
			}
		}
		for (UFunction* const Function : TFieldRange<UFunction>(Object->GetClass()))
		{
			if (bWithFunctions && IsGetter(*Function))
			{
				// Holds the memory for the parameters and the result of the call, and destroys
				// them at the end of the scope. The result must therefore become text before that.
				FStructOnScope Parameters(Function);
				Object->ProcessEvent(Function, Parameters.GetStructMemory());
				const void* const Returned = Parameters.GetStructMemory() + Function->ReturnValueOffset;
				OutValues.Add(Prefix + Function->GetName(), Describe(Function->GetReturnProperty(), Returned, FindOnServer));
			}
		}
	}

	/** Returns the floats that tell the material of a mesh its colours. Those behind them are the times of animations. */
	FString DescribeColors(const UKRColoredInstanceMeshProxy& Mesh)
	{
		constexpr int32 MaxFloats = 20;
		// An instanced mesh keeps the floats with its instance, and any other one keeps them in
		// its own primitive data. Reading the right place makes both forms comparable.
		const TArray<float>& Floats = Mesh.IsInstanced() ? Mesh.GetInstanceCustomData() : Mesh.CustomPrimitiveData;
		FString Text;
		for (int32 Index = 0; Index < MaxFloats; ++Index)
		{
			// Floats that are missing count as 0, so a machine that has stored fewer of them still
			// matches one that has stored zeros. Three digits hide rounding: 0.12345 becomes
			// "0.123".
			Text += FString::Printf(TEXT("%.3g "), Floats.IsValidIndex(Index) ? Floats[Index] : 0.f);
		}
		return Text;
	}

	FSavedValues GetShownValues(AActor* Actor, FFindOnServer FindOnServer, EViewedValues Viewed = EViewedValues::All)
	{
		// The path begins with the class and not with the name of the actor, so that the same
		// value of many actors has one key and their lines can become one.
		const FString Prefix = Actor->GetClass()->GetName() + TEXT(".");
		// The functions of the actor may tell what its components know.
		const bool bWithFunctions = Viewed == EViewedValues::All || !HasWindow(*Actor);
		FSavedValues Values;
		AddValues(Actor, Prefix, FindOnServer, bWithFunctions, Values);
		for (UActorComponent* const Component : TInlineComponentArray<UActorComponent*>(Actor))
		{
			// Default subobjects have the same name in all actors of their class, which makes
			// their paths comparable. A mesh that is one gets its colours below in addition to its
			// values.
			if (Component->HasAnyFlags(RF_DefaultSubObject))
			{
				AddValues(Component, Prefix + Component->GetName() + TEXT("."), FindOnServer, bWithFunctions, Values);
			}
			if (const auto* const Mesh = Cast<UKRColoredInstanceMeshProxy>(Component))
			{
				// The content adds most of these, so they are no default subobjects.
				Values.Add(Prefix + Component->GetName() + TEXT(" colours"), DescribeColors(*Mesh));
			}
		}
		return Values;
	}

	/** Returns whether an actor is the player of a client, or something that he carries or drives. */
	bool BelongsTo(const FTestWorld& Client, const AActor& Actor)
	{
		// Works on the server's objects, so the actor must be the server's one as well. For a
		// client that is no longer connected there is no controller, and nothing belongs to it.
		const AKRPlayerController* const Controller = Cast<AKRPlayerController>(GetServerController(Client));
		// The pawn and the character are compared separately, since the controller may possess
		// something else than the character, such as a vehicle.
		const AActor* const Body = Controller ? Controller->GetControlledCharacter() : nullptr;
		return Controller && (&Actor == Controller->GetPawn() || &Actor == Body || Actor.IsOwnedBy(Controller) || (Body && Actor.IsOwnedBy(Body)));
	}

	/** Returns whether two players may see different things of an actor: of what they are, carry and drive themselves, and of what falls or flies. */
	bool IsLeftOut(const AActor* Actor, const FTestWorld& First, const FTestWorld& Second)
	{
		if (const AKRBoomBoxPlayer* const MusicPlayer = Cast<AKRBoomBoxPlayer>(Actor); MusicPlayer && !MusicPlayer->GetMesh()->IsVisible())
		{
			return true; // Nobody holds it, and it has not been put down.
		}
		// Actors that do not replicate have no counterpart to compare. The checked cast is reached
		// only after the test of the class, so it cannot fail.
		return !Actor->GetIsReplicated() || Actor->IsA<AController>() || Actor->IsA<APlayerState>() || Actor->IsA<AKRProjectile>()
			|| Actor->IsA<AKRFallingGiftBundle>() || (Actor->IsA<AKREquipment>() && !CastChecked<AKREquipment>(Actor)->IsEquipped()) || BelongsTo(First, *Actor)
			|| BelongsTo(Second, *Actor);
	}

	/** Returns the buildings of a client that the server no longer has. */
	FString DescribeGhosts(const FTestWorld& Client)
	{
		FString Lines;
		for (const AKRBuildable* const Building : FindStandingBuildings(Client))
		{
			// Begins with the client's buildings, because one that the server has lost cannot be
			// found from the server's side. A dismantled original may still exist for a while, and
			// counts as gone.
			const AKRBuildable* const Original = Cast<AKRBuildable>(FindOnServer(Client, Building));
			if (!Original || Original->GetIsDismantled())
			{
				Lines += Building->GetName() + TEXT(" is gone, and is still shown\n");
			}
		}
		return Lines;
	}

	/** What a machine shows of one actor, and what it has shown two seconds earlier. */
	struct FGlance
	{
		FSavedValues Earlier, Now;
	};

	/** Returns whether two descriptions are the same but for small differences of numbers with a point. The tolerance is a part of such a number. */
	bool AreAlike(const FString& First, const FString& Second, double Tolerance)
	{
		if (First == Second)
		{
			return true;
		}
		// The allowed difference grows with the first number. With a tolerance of 0.005, 100.0 may
		// differ by 0.5, while 0.01 is treated like 0.2 and may differ by 0.001. Integers have no
		// point, so 100 and 101 are different.
		const auto AreClose = [Tolerance](const FString& A, const FString& B)
		{
			constexpr double LeastCompared = 0.2; // Smaller numbers may differ as much as this one.
			const double Numbers[] = { FCString::Atod(*A), FCString::Atod(*B) };
			return A.IsNumeric() && B.IsNumeric() && A.Contains(TEXT(".")) && B.Contains(TEXT("."))
				&& FMath::IsNearlyEqual(Numbers[0], Numbers[1], Tolerance * FMath::Max(LeastCompared, FMath::Abs(Numbers[0])));
		};
		TArray<FString> Words, Others;
		First.ParseIntoArray(Words, TEXT(" "));
		Second.ParseIntoArray(Others, TEXT(" "));
		// Texts with different numbers of words are not equal, so an array with one more element
		// is a difference even if all others match.
		return std::ranges::equal(Words, Others, [&](const FString& A, const FString& B) { return A == B || AreClose(A, B); });
	}

	/** Adds one line for each value that does not change and differs. The lines of many actors of a class become one. */
	void AddDifferences(const FGlance& First, const FGlance& Second, const AActor* Actor, TConstArrayView<FException> Exceptions, FSavedValues& OutLines)
	{
		// Each machine lets some values approach the server's slowly. They must have arrived, and so change by much less than they may differ.
		constexpr double MaxChange = 0.0001, MaxDifference = 0.005;
		// Visits the paths of the first glance. One that the second glance lacks has nothing to be
		// compared with and is passed over.
		for (const auto& [Path, Value] : First.Now)
		{
			const FString* const Other = Second.Now.Find(Path);
			// Both sides must be steady. A value of 50.0 may have moved by 0.005 in the two
			// seconds, and may differ by 0.25 between the two sides.
			const bool bIsSteady = Other && AreAlike(First.Earlier.FindRef(Path), Value, MaxChange)
				&& AreAlike(Second.Earlier.FindRef(Path), *Other, MaxChange);
			if (bIsSteady && !AreAlike(*Other, Value, MaxDifference) && !IsExcepted(Path, OwnValuesOfAMachine) && !IsExcepted(Path, Exceptions))
			{
				// The path is the key, so a later actor of the same class replaces the line of an
				// earlier one and becomes the example.
				OutLines.Add(Path, FString::Printf(TEXT("%s is %s for the one and %s for the other, as in %s\n"), *Path, *Value, **Other, *Actor->GetName()));
			}
		}
	}

	FString Join(const FSavedValues& Lines)
	{
		FString Text;
		for (const auto& [Path, Line] : Lines)
		{
			Text += Line;
		}
		return Text;
	}
}

bool IsExcepted(const FString& Text, TConstArrayView<FException> Exceptions)
{
	// An exception applies wherever its text occurs in the path, whatever the case of the letters:
	// "Role" also covers "RemoteRole". A point at its beginning ties it to the start of a name.
	return Exceptions.ContainsByPredicate([&Text](const FException& Exception) { return Text.Contains(Exception.Text); });
}

TArray<AKRBuildable*> FindStandingBuildings(UWorld* World)
{
	TArray<AKRBuildable*> Buildings;
	for (TActorIterator<AKRBuildable> It(World); It; ++It)
	{
		if (!It->GetIsDismantled() && !It->GetIsLightweightTemporary())
		{
			Buildings.Add(*It);
		}
	}
	return Buildings;
}

APlayerController* GetServerController(const FTestWorld& Client)
{
	// The id of the player state is replicated, so it is the same on both machines and links the
	// client's player to the server's controller.
	const APlayerState* const Own = Client.GetPlayer() ? Client.GetPlayer()->PlayerState.Get() : nullptr;
	// The worlds of the server and the clients live in one process, so the server's is found among
	// the contexts of the engine.
	for (const FWorldContext& Context : GEngine->GetWorldContexts())
	{
		if (!Own || !Context.World())
		{
			continue;
		}
		for (FConstPlayerControllerIterator It = Context.World()->GetPlayerControllerIterator(); It; ++It)
		{
			APlayerController* const Controller = It->Get();
			// Authority rules out the controllers in the worlds of clients, and the connection
			// rules out a player who sits at the server itself.
			const bool bIsRemote = IsValid(Controller) && Controller->HasAuthority() && Controller->GetNetConnection() && Controller->PlayerState;
			if (bIsRemote && Controller->PlayerState->GetPlayerId() == Own->GetPlayerId())
			{
				return Controller;
			}
		}
	}
	return nullptr;
}

// The client must have a player and still be connected, because both controllers are dereferenced.
// The same holds for FindOnClient.
UObject* FindOnServer(const FTestWorld& Client, const UObject* Object) { return FindCounterpart(Object, *Client.GetPlayer(), *GetServerController(Client)); }

UObject* FindOnClient(const FTestWorld& Client, const UObject* Object) { return FindCounterpart(Object, *GetServerController(Client), *Client.GetPlayer()); }

// The server's actors are the keys of all views, since the copies on the two clients are different
// objects. Each client is looked at twice, and the glances are put together by these keys.
FString DescribeDifferentViews(
	FWorldFixture& Fixture, FTestWorld& Server, FTestWorld& First, FTestWorld& Second, TFunctionRef<bool(AActor&)> IsCompared, EViewedValues Viewed)
{
	using FView = TMap<AActor*, FSavedValues>;
	const auto GetView = [&](const FTestWorld& Client, const FTestWorld& Other)
	{
		// What flies at the edge of their sight may be known to one of them only, and the references of the other are null then.
		const auto FindIfBothKnowIt = [&](const UObject* Object)
		{
			// Goes from this client to the server and on to the other client. If the other one
			// does not know the object, the reference reads "None" here too, and the two texts
			// agree.
			const UObject* const Original = FindOnServer(Client, Object);
			return Original && FindOnClient(Other, Original) ? Original : nullptr;
		};
		FView View;
		for (AActor* const Actor : TActorRange<AActor>(Server))
		{
			// The actor is the server's and the copy is the client's. Whatever is not compared, is
			// left out or is unknown to this client gets no entry in the view.
			if (AActor* const Copy = !IsCompared(*Actor) || IsLeftOut(Actor, First, Second) ? nullptr : Cast<AActor>(FindOnClient(Client, Actor)))
			{
				View.Add(Actor, GetShownValues(Copy, FindIfBothKnowIt, Viewed));
			}
		}
		return View;
	};
	// The first entry is the view of the first client and the second that of the other, here as in
	// the later views.
	const FView Earlier[] = { GetView(First, Second), GetView(Second, First) };
	Fixture.Advance(2.0);
	const FView Now[] = { GetView(First, Second), GetView(Second, First) };

	FSavedValues Lines;
	// Goes through the later view, because an actor from the earlier one may have been destroyed
	// meanwhile. The earlier maps use the pointers just as keys.
	for (const auto& [Actor, Values] : Now[0])
	{
		// If the second client does not know the actor, its map is empty and no line results. So
		// an actor that only one of them sees is no difference here.
		AddDifferences({ Earlier[0].FindRef(Actor), Values }, { Earlier[1].FindRef(Actor), Now[1].FindRef(Actor) }, Actor, {}, Lines);
	}
	return DescribeGhosts(First) + DescribeGhosts(Second) + Join(Lines);
}

FString DescribeWrongThings(const FTestWorld& Server, const FTestWorld& Client, const FBox& Area)
{
	// Actors that are relevant only to their owner, or hidden, may rightly be missing on a client.
	const auto IsThing = [](const AActor* Actor)
	{ return !Actor->bOnlyRelevantToOwner && !Actor->IsHidden() && (Actor->IsA<AKRItemPickup>() || Actor->IsA<AKRCrate>() || Actor->IsA<APawn>()); };
	FString Lines;
	for (const AActor* const Actor : TActorRange<AActor>(Server))
	{
		// The area limits this direction alone, as a client need not know what is far away from
		// it.
		if (IsThing(Actor) && Area.IsInside(Actor->GetActorLocation()) && !FindOnClient(Client, Actor))
		{
			Lines += Actor->GetName() + TEXT(" is not shown\n");
		}
	}
	for (const AActor* const Copy : TActorRange<AActor>(Client))
	{
		// A copy with authority was made by the client itself, so the server need not have one.
		if (IsThing(Copy) && !Copy->HasAuthority() && !IsValid(FindOnServer(Client, Copy)))
		{
			Lines += Copy->GetName() + TEXT(" is gone, and is still shown\n");
		}
	}
	return Lines;
}

FString DescribeWrongBelts(const FTestWorld& Server, const FTestWorld& Client)
{
	const auto GetClasses = [](const AKRConveyorChainActor& Chain)
	{
		std::vector<const UClass*> Classes;
		// The items lie in a ring, so the walk begins at the leading one and follows the slots,
		// wherever the ring wraps. The count ends it, and an empty run gives an empty list.
		for (int32 Slot = Chain.GetLeadItemIndex(), NumLeft = Chain.GetNumActualItems(); NumLeft > 0; Slot = Chain.GetNextSlot(Slot), --NumLeft)
		{
			Classes.push_back(Chain.GetItemForIndex(Slot)->Item.ItemClass.Get());
		}
		return Classes;
	};
	const auto AreSameButForTheLast = [](const auto& First, const auto& Second)
	{
		// Finds the first place where the lists differ and allows one item behind it on either
		// side. A B C matches A B, but not A D C, where two items are left.
		const auto [FirstEnd, SecondEnd] = std::ranges::mismatch(First, Second);
		return First.end() - FirstEnd <= 1 && Second.end() - SecondEnd <= 1;
	};
	FString Lines;
	for (const AKRConveyorChainActor* const Chain : TActorRange<AKRConveyorChainActor>(Server))
	{
		const auto* const Copy = Cast<AKRConveyorChainActor>(FindOnClient(Client, Chain));
		// A run that the client does not have is compared with itself and gives no line.
		const std::vector<const UClass*> Real = GetClasses(*Chain), Shown = Copy ? GetClasses(*Copy) : Real;
		// While a run moves, one item may just have left it and another one entered it, on one of the machines only.
		if (!AreSameButForTheLast(Real, Shown) && !AreSameButForTheLast(Real | std::views::drop(1), Shown)
			&& !AreSameButForTheLast(Real, Shown | std::views::drop(1)))
		{
			// All three ways to lay the lists over each other have failed. If the server has A B C
			// D and the client B C D E, they match once A is dropped and E is allowed as the last.
			// The counts may be equal, when only the classes differ.
			Lines += FString::Printf(TEXT("%s has %i items, and %i or others are shown\n"), *Chain->GetName(), int32(Real.size()), int32(Shown.size()));
		}
	}
	return Lines;
}

FString DescribeWrongWindow(FWorldFixture& Fixture, const FTestWorld& Client, AActor* Actor)
{
	/** Parts of the paths of values that no window shows. */
	static const FException ValuesOfTheServer[] = {
		{ TEXT("Role"), TEXT("It tells a server from a client.") },
		{ TEXT(".CanProduce"), TEXT("Only the server produces.") },
		{ TEXT(".GetConnection"), TEXT("A client knows whether a belt is joined, but not to what.") },
		{ TEXT(".GetDockingVehicleCount"), TEXT("Only the server docks vehicles.") },
		{ TEXT(".GetCurrentDockForDuration"), TEXT("Only the server docks trains.") },
		{ TEXT(".GetTrackGraphID"), TEXT("Only the server keeps the graphs of tracks.") },
		{ TEXT(".GetObservedConnections"), TEXT("A client receives only the aspect of a signal.") },
		{ TEXT(".HasObservedBlock"), TEXT("A client receives only the aspect of a signal.") },
		{ TEXT(".GetWireInstanceMeshes"), TEXT("Each machine makes its own meshes.") },
	};
	// Found once and read again after the two seconds, so the actor and its copy must both last
	// that long.
	AActor* const Copy = Cast<AActor>(FindOnClient(Client, Actor));
	if (!Copy)
	{
		return Actor->GetName() + TEXT(" is not shown\n");
	}
	FGlance Real, Shown;
	const auto Look = [&](FSavedValues& OutReal, FSavedValues& OutShown)
	{
		// The server's references already are the server's objects and stay as they are, while
		// those of the copy are translated. Both texts then use the same names. The functions are
		// included here, because the client has the window open.
		OutReal = GetShownValues(Actor, [](const UObject* Object) { return Object; });
		OutShown = GetShownValues(Copy, [&](const UObject* Object) { return FindOnServer(Client, Object); });
	};
	Look(Real.Earlier, Shown.Earlier);
	Fixture.Advance(2.0);
	Look(Real.Now, Shown.Now);
	FSavedValues Lines;
	// These exceptions come on top of those that hold for any two machines, because here a server
	// is compared with a client and not one client with another.
	AddDifferences(Real, Shown, Actor, ValuesOfTheServer, Lines);
	return Join(Lines);
}
