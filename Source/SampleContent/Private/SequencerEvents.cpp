/*
 * Adds a sequencer panel to the photo mode screen or takes it away, and fills its text from the
 * sequence held by the photo mode manager. The text is a snapshot, so a change to the keys must be
 * followed by ShowTracks, as DeleteKeysAtCursor does.
 */
#include "SequencerEvents.h"

#include "Components/Overlay.h"
#include "Components/TextBlock.h"
#include "Player/KRPhotoModeManager.h"
#include "UI/KRPhotoModeWidget.h"
#include "UI/KRSequencerWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( SequencerEvents )

void USequencerEvents::ToggleSequencer( UKRPhotoModeWidget* screen )
{
	// The panel can only be placed when the root of the screen is an overlay; with another root
	// the call does nothing.
	UOverlay* const Root = Cast<UOverlay>( screen->GetRootWidget() );
	if( !Root )
	{
		return;
	}
	for( UWidget* const Child : Root->GetAllChildren() )
	{
		// A panel that is already there is removed and no new one is made, which makes the call a
		// toggle.
		if( Child->IsA<UKRSequencerWidget>() )
		{
			Child->RemoveFromParent();
			return;
		}
	}
	UClass* const SequencerClass = LoadClass<UKRSequencerWidget>( nullptr, TEXT( "/Game/UI/Sequencer.Sequencer_C" ) );
	Root->AddChild( CreateWidget<UKRSequencerWidget>( screen, SequencerClass ) );
}

/** Returns the name and the frames of a track: "Location 0 30". */
template<class TrackType> static FString DescribeTrack( const TCHAR* name, const TrackType& track )
{
	// A track without sections yields its name alone.
	FString Text = name;
	for( const auto& Section : track.Sections )
	{
		Text += FString::Printf( TEXT( " %d" ), Section.SectionTime.GetFrame().Value );
	}
	return Text;
}

void USequencerEvents::ShowTracks( UKRSequencerWidget* sequencer )
{
	UTextBlock* const Tracks = Cast<UTextBlock>( sequencer->GetWidgetFromName( TEXT( "Tracks" ) ) );
	const AKRPhotoModeManager* const Manager = AKRPhotoModeManager::Get( sequencer->GetWorld() );
	if( Tracks && Manager )
	{
		const FKRSequence Sequence = Manager->GetCurrentSequence();
		// Gives four lines, such as "Frame 12", "Location 0 30", "Rotation 0" and "View".
		const TArray<FString> Lines = { FString::Printf( TEXT( "Frame %d" ), sequencer->GetCurrentFrameTime().GetFrame().Value ),
			DescribeTrack( TEXT( "Location" ), Sequence.LocationTrack ), DescribeTrack( TEXT( "Rotation" ), Sequence.RotationTrack ),
			DescribeTrack( TEXT( "View" ), Sequence.FOVTrack ) };
		Tracks->SetText( FText::FromString( FString::Join( Lines, TEXT( "\n" ) ) ) );
	}
}

void USequencerEvents::DeleteKeysAtCursor( UKRSequencerWidget* sequencer )
{
	if( AKRPhotoModeManager* const Manager = AKRPhotoModeManager::Get( sequencer->GetWorld() ) )
	{
		// The cursor is read once, so location, rotation and view are removed at the same time.
		const FFrameTime Cursor = sequencer->GetCurrentFrameTime();
		Manager->RemovePlayerLocation( Cursor );
		Manager->RemovePlayerRotation( Cursor );
		Manager->RemovePlayerFOV( Cursor );
		ShowTracks( sequencer );
	}
}
