// The sounds of animations.

#include "AkAudioDevice.h"
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "Audio/KRAnimNotify_AutoAkEvent.h"
#include "AudioTypes.h"
#include "Buildables/KRBuildableFactory.h"
#include "Buildables/KRFAnimInstanceFactory.h"
#include "Buildings.h"
#include "Components/SkeletalMeshComponent.h"
#include "ContentClass.h"
#include "SetValue.h"
#include "UObject/Package.h"

namespace
{
	class MachineSounds : public FBuildingFixture
	{
	protected:
		MachineSounds() { FAkAudioDevice::SetDevice(&Device); }
		virtual ~MachineSounds() override { FAkAudioDevice::SetDevice(nullptr); }

		FAkAudioDevice Device;
	};
}

TEST_F(MachineSounds, FollowTheMachineAndItsPotential)
{
	FTestWorld& World = Open();
	AKRBuildableFactory* const Smelter = SpawnBuilding<AKRBuildableFactory>(World, TEXT("Machines/Build_Smelter"));
	USkeletalMeshComponent* const Mesh = NewObject<USkeletalMeshComponent>(Smelter);
	Mesh->SetupAttachment(Smelter->GetRootComponent());
	Mesh->RegisterComponent();
	Mesh->SetAnimInstanceClass(UKRFAnimInstanceFactory::StaticClass());
	const UKRFAnimInstanceFactory* const Animation = CastChecked<UKRFAnimInstanceFactory>(Mesh->GetAnimInstance());

	UKRAnimNotify_AkEventCurrentPotential* const Clank = NewObject<UKRAnimNotify_AkEventCurrentPotential>();
	SetValue(Clank, TEXT("mRTPC"), FString(TEXT("Speed")));
	// The notify gets neither an animation nor a filled reference, so it has to find everything it
	// needs through the mesh.
	const auto Notify = [&](UKRAnimNotify_AutoAkEvent* Fired) { Fired->Notify(Mesh, nullptr, FAnimNotifyEventReference()); };
	// It fires first without an event and then with one that nobody can hear. Neither may leave a
	// component on the mesh.
	Notify(Clank);
	Clank->AudioEvent = NewObject<UAkAudioEvent>();
	Device.SetAreEventsAudible(false);
	Notify(Clank);
	EXPECT_TRUE(Mesh->GetAttachChildren().IsEmpty());
	Device.SetAreEventsAudible(true);

	UAkComponent* Sound = nullptr;
	// The values fit 2 * Potential - 1, so a potential of 1.5 gives 2 and one of 0.5 gives 0.
	for (const auto& [Potential, Value] : { std::pair(1.f, 1.f), std::pair(0.5f, 0.f), std::pair(1.5f, 2.f) })
	{
		SetValue(Smelter, TEXT("mCurrentPotential"), Potential);
		Notify(Clank);
		ASSERT_EQ(Mesh->GetAttachChildren().Num(), 1) << "all notifies of a socket share one component";
		Sound = CastChecked<UAkComponent>(Mesh->GetAttachChildren()[0]);
		EXPECT_EQ(Sound->GetParameters().FindRef(TEXT("Speed")), Value);
	}

	// The class is made at run time and sends Received_Notify to UNotifyEvents::Receive, whose
	// counter shows that the call came through.
	UClass* const HissClass = MakeContentClass(
		TEXT("Hiss"), UKRAnimNotify_AutoAkEvent::StaticClass(), { { TEXT("Received_Notify"), TEXT("/Script/TestAudio.NotifyEvents:Receive") } });
	UKRAnimNotify_AutoAkEvent* const Hiss = NewObject<UKRAnimNotify_AutoAkEvent>(GetTransientPackage(), HissClass);
	Hiss->AudioEvent = NewObject<UAkAudioEvent>();
	Hiss->AudioEvent->MaximumDuration = 3.f;
	// A sound that does not follow is not attached to the mesh, so the number of children stays at
	// 1 below.
	Hiss->bFollow = false;
	UNotifyEvents::NumReceived = 0;
	Notify(Hiss);
	EXPECT_EQ(UNotifyEvents::NumReceived, 1) << "content may add to the sound";
	EXPECT_EQ(Mesh->GetAttachChildren().Num(), 1);
	// The clank was fired audibly three times but has one entry, as entries are found by notify.
	// The other one belongs to the hiss.
	ASSERT_EQ(Animation->GetPlayingAudioEvents().Num(), 2);
	EXPECT_EQ(Animation->GetPlayingAudioEvents().Find(Clank)->Component, Sound);
	Advance(1.5);
	EXPECT_EQ(Animation->GetPlayingAudioEvents().Num(), 1) << "the first sound has ended";
	EXPECT_TRUE(Mesh->GetAttachChildren().IsEmpty());
	// Now 3.5 seconds have passed, which is more than the 3 seconds the hiss may last.
	Advance(2.0);
	EXPECT_TRUE(Animation->GetPlayingAudioEvents().IsEmpty());
}
