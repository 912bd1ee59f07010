#include <gmock/gmock.h>

#include "core/framework/resource_mgr.h"
#include "shell/app/sound_mgr.h"
#include "support/config.h"
#include "support/engine.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The rows of the table below. There, iType is a SoundType: 0 is music, 1 a sound of the windows, and 2 another sound.
constexpr int step = 1, door = 2, click = 3, wind = 4, soundOfUnknownType = 5, townMusic = 6, battleMusic = 7,
              musicWithoutVolume = 8;

struct SoundTest : EngineTest {
  CSoundMgr& sounds = Node::Create("SoundMgr").Add<CSoundMgr>();
  ErrorLog log;

  SoundTest() {
    LoadConfig(R"(
[Sound_sound]
iID sPath         sVolumn iType
1   Sound/Step    1       2
2   Sound/Door    1       2
3   Sound/Click   1       1
4   Nowhere/Wind  1       2
5   Sound/Odd     1       7
6   Music/Town    0.6     0
7   Music/Battle  0.4     0
8   Music/Odd     loud    0
)");
    ResourceMgr::root = &sounds;  // runs the routines that load the clips
    sounds.AudioMixer = Make<AudioMixer>();
    sounds.AudioMixer->AddGroup("Sound/B");
    sounds.SoundGroups = {{.GroupName = "Music", .SoundType = SoundType::Music},
                          {.GroupName = "A", .SoundType = SoundType::Sound, .Volume = 0.5f},
                          {.GroupName = "B", .SoundType = SoundType::Sound}};
    RunFrame(0);
  }
  // A SoundGroup is a voice: it plays one sound at a time. These are the indices.
  enum Voice { Music, A, B };
  AudioSource& VoiceSource(Voice voice) { return *sounds.SoundGroups[voice].AudioSource; }
  std::vector<std::string> PlayingClips() {  // of all voices, in their order
    std::vector<std::string> playing;
    for (const SoundGroup& voice : sounds.SoundGroups) {
      playing.push_back(voice.AudioSource->IsPlaying() ? voice.AudioSource->Clip()->path : "");
    }
    return playing;
  }
  void RunSeconds(double seconds) {
    for (; seconds > 0.01; seconds -= 0.05) RunFrame(0.05);
  }
};

}  // namespace

TEST_F(SoundTest, TakesAFreeVoiceOfItsTypeOrElseTheFirst) {
  sounds.MPlaySound(step);
  sounds.MPlaySound(door, {3, 0, 0});
  EXPECT_THAT(PlayingClips(), ElementsAre("", "", ""));  // both clips are still loading
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("", "Sound/Step", "Sound/Door"));
  EXPECT_EQ(VoiceSource(A).spatialBlend, 0);      // without a position: equally loud everywhere
  EXPECT_EQ(VoiceSource(B).spatialBlend, 0.75f);  // with 1, it could only be heard near its place
  EXPECT_EQ(VoiceSource(B).GetNode().WorldTransform().position, (Vector3{3, 0, 0}));
  EXPECT_EQ(VoiceSource(A).volume, 0.5f);
  EXPECT_FALSE(VoiceSource(A).output);  // the mixer has only a group for B
  EXPECT_TRUE(VoiceSource(B).output);

  sounds.MPlaySound(door);  // no voice is free, so it replaces the step
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("", "Sound/Door", "Sound/Door"));
  sounds.MPlaySound(door);  // begins again on the same voice
  RunFrame(0.1);
  EXPECT_EQ(VoiceSource(A).PlayCount(), 3);  // the step, and the door twice
  RunFrame(0.85);                            // clips last 1 s, so the first door is over
  EXPECT_THAT(PlayingClips(), ElementsAre("", "Sound/Door", ""));
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST_F(SoundTest, StopsAllVoicesThatPlayASound) {
  for (const int sound : {step, door, door}) {
    sounds.MPlaySound(sound);
    RunFrame(0.1);
  }
  sounds.MStopSound(step);  // the second door has replaced the step
  EXPECT_THAT(PlayingClips(), ElementsAre("", "Sound/Door", "Sound/Door"));
  sounds.MStopSound(door);
  EXPECT_THAT(PlayingClips(), ElementsAre("", "", ""));
}

TEST_F(SoundTest, LogsWhatIsMissingAndKeepsTheVoiceFree) {
  constexpr int noSound = 0, unknownSound = 99;
  for (const int sound : {noSound, click, wind, soundOfUnknownType, musicWithoutVolume, unknownSound}) {
    sounds.MPlaySound(sound);
  }
  RunFrame(0.1);
  // There is no voice for clicks, whose type is 1. The file of the wind is missing. The texts in Chinese: the type of
  // sound 3 doesn't exist, nor that of sound 5; there is no sound 99; the file of sound 4 can't be loaded.
  EXPECT_THAT(log.Take(),
              ElementsAre("ID = 3 的音效类型：1 不存在", "ID = 5 的音效类型：7 不存在", "sound 8 has no volume: loud",
                          "ID = 99 的音效不存在", "ID = 4 的音效文件加载失败,Path = Nowhere/Wind"));
  for (const int sound : {townMusic, step, door}) sounds.MPlaySound(sound);
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("Music/Town", "Sound/Step", "Sound/Door"));
}

TEST_F(SoundTest, PlaysNoSoundThatWasStoppedBeforeItWasLoaded) {
  sounds.MPlaySound(step);
  sounds.MPlaySound(townMusic);
  sounds.StopSound(SoundType::Sound);  // while the clip is still loading
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("Music/Town", "", ""));
  sounds.MPlaySound(step);
  sounds.StopSound(SoundType::Sound);
  sounds.MPlaySound(door);  // on the same voice, while the clip of the step is still loading
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("Music/Town", "Sound/Door", ""));
  sounds.StopAllSound();
  EXPECT_THAT(PlayingClips(), ElementsAre("", "", ""));
}

// Music plays on silently while it is mute. Everything that is requested meanwhile is ignored.
TEST_F(SoundTest, PlaysNothingNewWhileMute) {
  sounds.MPlaySound(townMusic);
  RunFrame(0.1);
  sounds.SetMute(true);
  sounds.MPlaySound(step);
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("Music/Town", "", ""));
  EXPECT_TRUE(VoiceSource(Music).mute);
  sounds.SetMute(SoundType::Sound, false);
  sounds.MPlaySound(step);
  sounds.MPlaySound(battleMusic);  // the music is still mute
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("Music/Town", "Sound/Step", ""));
}

TEST_F(SoundTest, FadesMusicInToItsOwnVolumeAfterEachPause) {
  constexpr float townVolume = 0.6f, battleVolume = 0.4f;  // in the table
  sounds.MPlaySound(townMusic);
  // The first 2 s of new music are silent. Then it takes 4 s until the full volume.
  RunSeconds(1.9);
  EXPECT_EQ(VoiceSource(Music).volume, 0);
  RunSeconds(2);
  EXPECT_NEAR(VoiceSource(Music).volume, townVolume / 2, 0.1);
  RunSeconds(3);
  EXPECT_FLOAT_EQ(VoiceSource(Music).volume, townVolume);
  const auto pauseAfter = [&](double seconds) {
    RunSeconds(seconds);
    sounds.MPauseMusic();
    EXPECT_FALSE(VoiceSource(Music).IsPlaying());
    RunSeconds(1);
    sounds.MResumeMusic();
    EXPECT_TRUE(VoiceSource(Music).IsPlaying());
    EXPECT_LT(VoiceSource(Music).volume, 0.1f);
  };
  for (const double seconds : {0, 1, 0, 2}) pauseAfter(seconds);  // also while the music still fades in
  RunSeconds(5.5);  // more than 4 s, and less than 2 s + 4 s: after a pause, nothing is silent
  EXPECT_FLOAT_EQ(VoiceSource(Music).volume, townVolume);

  sounds.MPlaySound(townMusic);
  sounds.MPlaySound(battleMusic);  // another scene, while the first clip is still loading
  pauseAfter(1);                   // in the 2 silent seconds
  EXPECT_EQ(VoiceSource(Music).Clip()->path, "Music/Battle");
  RunSeconds(5.5);
  EXPECT_FLOAT_EQ(VoiceSource(Music).volume, battleVolume);
}
