#include <gmock/gmock.h>

#include "core/framework/resource_mgr.h"
#include "shell/app/sound_mgr.h"
#include "support/config.h"
#include "support/engine.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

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
    ResourceMgr::root = &sounds;
    sounds.AudioMixer = Make<AudioMixer>();
    sounds.AudioMixer->AddGroup("Sound/B");
    sounds.SoundGroups = {{"Music", SoundType::Music}, {"A", SoundType::Sound, 0.5f}, {"B", SoundType::Sound}};
    RunFrame(0);
  }
  AudioSource& VoiceSource(std::size_t index) { return *sounds.SoundGroups[index].AudioSource; }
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
  sounds.MPlaySound(1);
  sounds.MPlaySound(2, {3, 0, 0});
  EXPECT_THAT(PlayingClips(), ElementsAre("", "", ""));  // they load first
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("", "Sound/Step", "Sound/Door"));
  EXPECT_EQ(VoiceSource(1).spatialBlend, 0);
  EXPECT_EQ(VoiceSource(2).spatialBlend, 0.75f);
  EXPECT_EQ(VoiceSource(2).GetNode().WorldTransform().position, (Vector3{3, 0, 0}));
  EXPECT_EQ(VoiceSource(1).volume, 0.5f);
  EXPECT_TRUE(!VoiceSource(1).output && VoiceSource(2).output);

  sounds.MPlaySound(2);
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("", "Sound/Door", "Sound/Door"));
  RunFrame(0.95);
  EXPECT_THAT(PlayingClips(), ElementsAre("", "Sound/Door", ""));  // the older one is over
  sounds.MStopSound(1);
  EXPECT_THAT(PlayingClips(), ElementsAre("", "Sound/Door", ""));
  sounds.MStopSound(2);
  EXPECT_THAT(PlayingClips(), ElementsAre("", "", ""));
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST_F(SoundTest, LogsWhatIsMissingAndKeepsTheVoiceFree) {
  for (const int id : {0, 3, 4, 5, 8, 99}) sounds.MPlaySound(id);
  RunFrame(0.1);
  EXPECT_THAT(log.Take(),
              ElementsAre("ID = 3 的音效类型：1 不存在", "ID = 5 的音效类型：7 不存在", "sound 8 has no volume: loud",
                          "ID = 99 的音效不存在", "ID = 4 的音效文件加载失败,Path = Nowhere/Wind"));
  for (const int id : {6, 1, 2}) sounds.MPlaySound(id);
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("Music/Town", "Sound/Step", "Sound/Door"));
}

TEST_F(SoundTest, StaysSilentWhenStoppedOrMute) {
  sounds.MPlaySound(1);
  sounds.MPlaySound(6);
  sounds.StopSound(SoundType::Sound);  // before it has come
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("Music/Town", "", ""));
  sounds.MPlaySound(1);
  sounds.StopSound(SoundType::Sound);
  sounds.MPlaySound(2);  // on the same voice, before the other one has come
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("Music/Town", "Sound/Door", ""));
  sounds.StopSound(SoundType::Sound);
  sounds.SetMute(true);
  sounds.MPlaySound(1);
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("Music/Town", "", ""));
  EXPECT_TRUE(VoiceSource(0).mute);
  sounds.SetMute(SoundType::Sound, false);
  sounds.MPlaySound(1);
  sounds.MPlaySound(7);
  RunFrame(0.1);
  EXPECT_THAT(PlayingClips(), ElementsAre("Music/Town", "Sound/Step", ""));
  sounds.StopAllSound();
  EXPECT_THAT(PlayingClips(), ElementsAre("", "", ""));
}

TEST_F(SoundTest, FadesMusicInToItsOwnVolumeAfterEachPause) {
  sounds.MPlaySound(6);
  RunSeconds(1.9);
  EXPECT_EQ(VoiceSource(0).volume, 0);
  RunSeconds(2);
  EXPECT_NEAR(VoiceSource(0).volume, 0.3, 0.1);
  RunSeconds(3);
  EXPECT_FLOAT_EQ(VoiceSource(0).volume, 0.6f);
  const auto pause = [&](double after) {
    RunSeconds(after);
    sounds.MPauseMusic();
    EXPECT_FALSE(VoiceSource(0).IsPlaying());
    RunSeconds(1);
    sounds.MResumeMusic();
    EXPECT_TRUE(VoiceSource(0).IsPlaying());
    EXPECT_LT(VoiceSource(0).volume, 0.1f);
  };
  for (const double after : {0, 1, 0, 2}) pause(after);
  RunSeconds(5.5);
  EXPECT_FLOAT_EQ(VoiceSource(0).volume, 0.6f);

  sounds.MPlaySound(6);
  sounds.MPlaySound(7);  // another scene, before the first one's has come
  pause(1);              // while it is silent yet
  EXPECT_EQ(VoiceSource(0).Clip()->path, "Music/Battle");
  RunSeconds(5.5);
  EXPECT_FLOAT_EQ(VoiceSource(0).volume, 0.4f);
}
